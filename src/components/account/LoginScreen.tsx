// Signing in: by a code to an e-mail address, at a provider, or with a provider's code that is pasted.

import { useRouter } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { useEffect, useState } from "react";
import { View as PlainView, ScrollView, StyleSheet } from "react-native";
import type { ServerRegion } from "@/kit/config/cloudConfig";
import { ConfigService } from "@/kit/settings/configService";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { openLoginPage } from "@/services/account/authorization";
import { getServerRegion } from "@/services/account/serverRegion";
import { resetSession } from "@/services/account/session";
import { useManagerStore } from "@/stores/managerStore";
import { Button } from "../base/Button";
import { Illustration } from "../base/Illustration";
import { ListRow } from "../base/ListRow";
import { ScreenHeader } from "../base/ScreenHeader";
import { Text } from "../base/Text";
import { View } from "../base/View";
import { handleLogin } from "./accountActions";
import { askForToken, loginOptionsWithout } from "./loginOptions";
import { RegionSheet, regionNames } from "./RegionSheet";
import { ChinaFlagIcon, GithubIcon, GoogleIcon, MicrosoftIcon } from "./SignInLogos";
import { UnreadyProviders } from "./UnreadyProviders";
import { UserTerm } from "./UserTerm";
import { useLoginReturn } from "./useAuthReturn";

/** The provider that most people of a region can reach gets the large button, in its maker's colours. */
const firstProviders = {
  global: { provider: "google", label: "Google", ink: "#242424", fill: "#FFFFFF", border: "#000000" },
  china: { provider: "microsoft", label: "Microsoft", ink: "#FFFFFF", fill: "#2F2F2F", border: "#FFFFFF" },
} as const;

/**
 * Offers the ways to sign in and keeps the chosen region. The e-mail button replaces this screen
 * with the one for the code. A provider's button opens its login page, and the result comes back
 * through useLoginReturn. A pasted code takes the third way, through askForToken; both of these
 * end in handleLogin.
 */
export function LoginScreen() {
  const t = useT();
  const router = useRouter();
  const { colors } = useTheme();
  const isEink = useManagerStore((state) => state.isEinkMode);
  // The function itself is passed, so React calls it once, for the first render. After that, this
  // state decides what is drawn, and changeRegion has to keep it in step with the stored setting.
  const [region, setRegion] = useState(getServerRegion);
  const [isChoosing, setChoosing] = useState(false);
  useEffect(() => void useManagerStore.getState().fetchIsAuthed(), []);
  // Only the provider and the code are passed on. The hook also hands over an action, which has no
  // meaning for a plain login.
  useLoginReturn("login", (provider, code) => handleLogin(provider, code));

  // The region is stored before the session is reset, so whatever starts a session afterwards
  // finds the new value. Setting the state comes last and redraws the region's name and the large
  // button. Unlike the same change on the Account screen, this one neither asks nor leaves the
  // screen.
  const changeRegion = (chosen: ServerRegion) => {
    ConfigService.setItem("serverRegion", chosen);
    resetSession();
    setRegion(chosen);
  };
  // Worked out at each render, so a change of region swaps the buttons at once. With "china",
  // Microsoft gets the large button, and the small row then leaves out Microsoft and no longer
  // Google.
  const first = firstProviders[region];
  // The name is translated first and then set into the translated sentence, so each language can
  // place it where its grammar wants it.
  const toContinue = (name: TextKey) => t("Use {{name}} to continue", { name: t(name) });
  // GitHub is the fallback: a further provider would show its mark until it gets a branch here.
  // Only this mark is given the theme's text colour; the other two are drawn without a colour
  // being passed.
  const logoOf = (provider: string) =>
    provider === "google" ? (
      <GoogleIcon />
    ) : provider === "microsoft" ? (
      <MicrosoftIcon />
    ) : (
      <GithubIcon color={String(colors.text)} />
    );
  // One element, placed on both sides of "More options". React elements are mere descriptions, so
  // using it twice gives two separate lines.
  const rule = <PlainView style={[styles.rule, { backgroundColor: colors.notification }]} />;

  // On an e-ink screen the e-mail button gets neither the white label nor the blue fill, and keeps
  // the look of its kind. RegionSheet is mounted only while the user is choosing, so each opening
  // measures the servers anew. The hint below names unready providers out of all those offered,
  // the one on the large button included.
  return (
    <View style={styles.screen}>
      <ScreenHeader title={t("Login options")} />
      <ScrollView contentContainerStyle={styles.column}>
        <PlainView style={styles.rest} />
        <Illustration icon="book-open" size={150} />
        <ListRow
          label={t("Server region")}
          aria-label={`${t("Server region")}: ${t(regionNames[region])}`}
          leadsOn
          onPress={() => setChoosing(true)}
          style={[styles.region, { backgroundColor: colors.card }]}
        >
          <Text style={styles.regionName}>{t(regionNames[region])}</Text>
          {region === "china" ? <ChinaFlagIcon /> : <Text aria-hidden>🌏</Text>}
        </ListRow>
        <Button
          kind="primary"
          icon="mail"
          label={toContinue("Email")}
          color={isEink ? undefined : "#FFFFFF"}
          style={[styles.large, !isEink && styles.email]}
          onPress={() => router.replace({ pathname: "/verify-email", params: { operation: "login" } })}
        />
        <Button
          kind="primary"
          icon={logoOf(first.provider)}
          label={toContinue(first.label)}
          color={first.ink}
          style={[styles.large, { backgroundColor: first.fill, borderColor: first.border, borderWidth: 1 }]}
          onPress={() => openLoginPage("login", first.provider)}
        />
        <PlainView style={styles.row}>
          {rule}
          <Text style={styles.more}>{t("More options")}</Text>
          {rule}
        </PlainView>
        <PlainView style={styles.row}>
          {loginOptionsWithout("email", "apple", first.provider).map(({ label, value }) => (
            <Button
              key={value}
              kind="icon"
              icon={logoOf(value)}
              label={toContinue(label)}
              style={[styles.round, { backgroundColor: colors.card, borderColor: colors.notification }]}
              onPress={() => openLoginPage("login", value)}
            />
          ))}
        </PlainView>
        <Button
          label={t("Manually enter token")}
          style={styles.manual}
          onPress={() => askForToken(loginOptionsWithout("apple", "email"), 1, handleLogin)}
        />
        <PlainView style={[styles.rest, styles.lines]}>
          <UnreadyProviders among={loginOptionsWithout("email", "apple")} />
        </PlainView>
      </ScrollView>
      <UserTerm />
      {isChoosing && (
        <RegionSheet current={region} onPick={changeRegion} onClose={() => setChoosing(false)} />
      )}
    </View>
  );
}

/**
 * The radius of the large and the round buttons is half their height, 25 to 50, which gives
 * half-circle ends and full circles. The minimum height of lines keeps room for the hint about
 * unready providers before it arrives, so that its text does not push the buttons away.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  column: {
    flexGrow: 1,
    width: "100%",
    maxWidth: 440,
    alignSelf: "center",
    gap: 16,
    padding: 20,
  },
  // The same above and below the column, whatever it holds.
  rest: { flexGrow: 1, flexBasis: 0 },
  lines: { minHeight: 36 },
  region: { marginTop: 16, borderRadius: 12, gap: 6 },
  regionName: { fontSize: 15 },
  large: { minHeight: 50, borderRadius: 25 },
  email: { backgroundColor: "#1778F2" },
  row: { flexDirection: "row", alignItems: "center", justifyContent: "center", gap: 16 },
  rule: { flex: 1, height: StyleSheet.hairlineWidth },
  more: { fontSize: 13, opacity: 0.6 },
  round: { width: 50, height: 50, borderRadius: 25, borderWidth: 1 },
  manual: { alignSelf: "center" },
});
