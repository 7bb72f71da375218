// The settings tab, which links to all settings pages.

import Feather from "@expo/vector-icons/Feather";
import { useFocusEffect, useRouter } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { useCallback, useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { RefreshControl } from "@/device/screen/refreshControl";
import { useT } from "@/locales/i18n";
import { AppConfig } from "@/services/appConfig";
import { useManagerStore } from "@/stores/managerStore";
import { logOut } from "../account/accountActions";
import { Button } from "../base/Button";
import { Chevron } from "../base/Chevron";
import { Text } from "../base/Text";
import { Touchable } from "../base/Touchable";
import { useAccent } from "../base/themes";
import { settingGroups } from "./entryTable";
import { SettingItem } from "./SettingItem";

/**
 * Shows the entries of the settings in bordered groups and, while the user is signed in, an
 * account card above them and a button for logging out below. The groups come from settingGroups,
 * which gets the sign-in state and the distribution channel, and SettingItem draws each id in
 * them. User information is fetched when the tab gains focus and when the user pulls the list
 * down, but not while signed out.
 */
export function SettingsTab() {
  const t = useT();
  const { colors } = useTheme();
  const isAuthed = useManagerStore((state) => state.isAuthed);
  const fetchUserInfo = useManagerStore((state) => state.fetchUserInfo);
  const [isRefreshing, setRefreshing] = useState(false);
  // The callback is memoized because useFocusEffect runs its effect again whenever it gets a new
  // function; an inline one would fetch after every render. With these dependencies, it also runs
  // when the user signs in while the tab has focus.
  useFocusEffect(
    useCallback(() => {
      if (isAuthed) void fetchUserInfo();
    }, [isAuthed, fetchUserInfo]),
  );
  // `isRefreshing` keeps the spinner visible until the user information has arrived. When signed
  // out there is nothing to wait for, and the flag is cleared within the same call.
  const refresh = async () => {
    setRefreshing(true);
    if (isAuthed) await fetchUserInfo();
    setRefreshing(false);
  };

  return (
    <ScrollView
      bounces={false}
      overScrollMode="never"
      contentContainerStyle={styles.column}
      refreshControl={
        <RefreshControl
          refreshing={isRefreshing}
          onRefresh={refresh}
          title={t("Pull to refresh...")}
          titleColor={colors.text}
          tintColor={colors.text}
          colors={[colors.text]}
          progressBackgroundColor={colors.card}
        />
      }
    >
      {isAuthed && <AccountCard />}
      {settingGroups(isAuthed, AppConfig.distributionChannel).map((group) => (
        <View
          key={group.join()}
          style={[styles.group, { backgroundColor: colors.card, borderColor: colors.border }]}
        >
          {group.map((id) => (
            <SettingItem key={id} id={id} />
          ))}
        </View>
      ))}
      {isAuthed && (
        <Button
          label={t("Log out")}
          onPress={logOut}
          style={[styles.logOut, { backgroundColor: colors.card }]}
        />
      )}
    </ScrollView>
  );
}

/**
 * Rendered by SettingsTab only when signed in. It doesn't use SettingItem, as its colours come
 * from the accent and not from an entry of the table.
 */
function AccountCard() {
  const t = useT();
  const router = useRouter();
  const { colors } = useTheme();
  const accent = useAccent();
  return (
    <Touchable
      role="link"
      aria-label={t("Account")}
      onPress={() => router.push("/setting/account")}
      style={[styles.account, { backgroundColor: accent.card }]}
    >
      <View style={[styles.picture, { backgroundColor: accent.background }]}>
        <Feather name="user" size={28} color={accent.text} />
      </View>
      <Text isBold numberOfLines={1} style={styles.accountTitle}>
        {t("Account")}
      </Text>
      <Chevron color={colors.text} />
    </Touchable>
  );
}

/**
 * `maxWidth` and `alignSelf` centre the column on wide screens: at a width of 1024, 152 remain
 * free on each side. `overflow` clips the rows to the rounded corners of their group, and the
 * radius of `picture` is half its size, which makes it a circle.
 */
const styles = StyleSheet.create({
  column: {
    width: "100%",
    maxWidth: 720,
    alignSelf: "center",
    gap: 16,
    paddingHorizontal: 16,
    paddingTop: 6,
    paddingBottom: 30,
  },
  group: { borderWidth: 1, borderRadius: 16, paddingVertical: 4, overflow: "hidden" },
  account: { flexDirection: "row", alignItems: "center", gap: 14, padding: 16, borderRadius: 16 },
  picture: { width: 56, height: 56, borderRadius: 28, alignItems: "center", justifyContent: "center" },
  accountTitle: { flex: 1, fontSize: 17 },
  logOut: { width: "60%", alignSelf: "center" },
});
