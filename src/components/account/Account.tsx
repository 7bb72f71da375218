// The signed-in user's account: its region, logins and devices, deleting it, and signing out.

import { useRouter } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { useEffect } from "react";
import { StyleSheet } from "react-native";
import type { LoginProvider } from "@/kit/config/oauthConfig";
import { ConfigService } from "@/kit/settings/configService";
import { useT } from "@/locales/i18n";
import { getServerRegion } from "@/services/account/serverRegion";
import { navigation } from "@/services/navigation";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { Button } from "../base/Button";
import { SettingRow } from "../base/SettingRow";
import { Text } from "../base/Text";
import { SettingsPage } from "../settings/SettingsPage";
import { SettingsRows } from "../settings/SettingsRows";
import { openConfirmSheet } from "../sheets/sheetRequests";
import {
  askForProof,
  handleAddLogin,
  handleDeleteAccount,
  handleRemoveLogin,
  logOut,
  manageDevices,
} from "./accountActions";
import { askForToken, loginOptionsWithout, reasonToKeep } from "./loginOptions";
import { regionNames } from "./RegionSheet";
import { UnreadyProviders } from "./UnreadyProviders";
import { useLoginReturn } from "./useAuthReturn";

/**
 * Shows the account's region and logins, and starts the actions that change them. The list of
 * logins lives in the manager store: it is fetched on mount, and the rows follow it from there.
 * Adding a login and deleting the account both send the user away for a proof, whose result comes
 * back through useLoginReturn. Changing the region and logging out both go through logOut, and
 * continue only when it reports success.
 */
export function Account() {
  const t = useT();
  const router = useRouter();
  const { colors } = useTheme();
  const logins = useManagerStore((state) => state.loginOptionList);
  const region = getServerRegion();
  const { fetchLoginOptionList } = useManagerStore.getState();
  // The void makes the effect return undefined. React would otherwise take the returned promise
  // for a cleanup function.
  useEffect(() => void fetchLoginOptionList(), [fetchLoginOptionList]);
  // Two flows return to this one route, and the action tells them apart. Whatever is not
  // "deleteAccount" is handled as a login to add.
  useLoginReturn("setting/account", (provider, code, action) =>
    action === "deleteAccount" ? handleDeleteAccount(provider, code) : handleAddLogin(provider, code),
  );

  // The order matters: ask, log out, store the new region, then leave. If the user declines or
  // logOut gives false, the region stays as it was.
  const changeRegion = async () => {
    const isSure = await openConfirmSheet(
      t("Log out and change server region?"),
      "confirmChangeServerRegion",
    );
    // The session's tokens must not reach the other region's server.
    if (!isSure || !(await logOut())) return;
    // With two regions a change is a switch to the other one: "global" becomes "china", and the
    // reverse.
    ConfigService.setItem("serverRegion", region === "china" ? "global" : "china");
    router.replace("/login");
  };
  // A reason to keep the login is looked for before the user is asked to confirm, so nobody
  // confirms a removal that is then refused.
  const handleUnbind = async (provider: LoginProvider) => {
    const reason = reasonToKeep(logins ?? [], provider);
    if (reason) toast.error(t(reason));
    else if (await openConfirmSheet(t("Confirm deletion"), "confirmRemoveLogin"))
      await handleRemoveLogin(provider);
  };
  const options = loginOptionsWithout("apple");
  // Gives undefined for a login that is not bound, but also while the list is not loaded. Callers
  // therefore check logins first.
  const loginOf = (provider: LoginProvider) => logins?.find((bound) => bound.provider === provider);
  const loginRows = options.map(({ label, value: provider }) => {
    // Until the list is there, a row claims neither "Bound" nor "Not bound", and pressing it tries
    // the fetch again.
    if (!logins) return { title: label, onPress: () => void fetchLoginOptionList() };
    const login = loginOf(provider);
    // A bound login without an e-mail address, be it missing or empty, shows "Bound". Pressing a
    // bound row leads to its removal; pressing a dimmed one asks for the proof that adds it.
    return {
      title: label,
      value: login ? login.email || t("Bound") : t("Not bound"),
      isDimmed: !login,
      onPress: () => (login ? handleUnbind(provider) : askForProof(provider, "addLogin")),
    };
  });

  return (
    <SettingsPage title="Account">
      <SettingRow title="Server region">
        <Button label={t("Change")} onPress={changeRegion} />
        <Text style={styles.region}>{t(regionNames[region])}</Text>
      </SettingRow>
      <SettingsRows
        rows={[
          ...loginRows,
          { title: "Manage devices", onPress: manageDevices },
          {
            title: "Delete account",
            onPress: () => useManagerStore.getState().setCurrentSheet("deleteAccountSheet"),
          },
        ]}
      />
      <Button
        label={t("Log out")}
        style={[styles.logOut, { backgroundColor: colors.card }]}
        onPress={async () => (await logOut()) && navigation.replace("/setting")}
      />
      <Button
        label={t("Manually enter token")}
        color={colors.text}
        style={styles.manual}
        onPress={() => askForToken(loginOptionsWithout("email"), 6, handleAddLogin)}
      />
      {logins && <UnreadyProviders among={options.filter(({ value }) => !loginOf(value))} />}
    </SettingsPage>
  );
}

const styles = StyleSheet.create({
  region: { fontSize: 15 },
  logOut: { width: "60%", alignSelf: "center", marginTop: 32 },
  manual: { alignSelf: "center", marginTop: 16, opacity: 0.6 },
});
