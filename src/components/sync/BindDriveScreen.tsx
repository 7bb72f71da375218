// Shown after the first sign-in: lets the user choose the drive for syncing the library.

import { useRouter } from "expo-router";
import { ScrollView, StyleSheet } from "react-native";
import { i18n, useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { useDriveReturn } from "../account/useAuthReturn";
import { useProviderHint } from "../account/useProviderHint";
import { Button } from "../base/Button";
import { ListRow } from "../base/ListRow";
import { ScreenHeader } from "../base/ScreenHeader";
import { Text } from "../base/Text";
import { View } from "../base/View";
import {
  type BindingHost,
  bindWithCode,
  enterToken,
  handleBind,
  offeredSources,
  requireSignIn,
  setDefaultSource,
} from "./binding";
import { DriveLogo } from "./DriveLogo";

/**
 * Renders the offered data sources as a list and connects each tap to the shared binding
 * functions. The `host` object ties the three ways of binding together: form, provider page and
 * pasted token all receive it, and its `onBound` runs once a source is bound. That makes the
 * source the default and then leaves for the start route. Skipping takes the same way out, but
 * with another `operation` parameter and without touching the default.
 */
const hints: Record<string, { text: TextKey; isForChinese?: true }> = {
  webdav: { text: "Recommended (use with Nutstore)", isForChinese: true },
  yiyiwu: { text: "Only recommended for VIP users" },
  microsoft: { text: "Access may be unstable in China", isForChinese: true },
  docker: { text: "Works with Docker version of Veldo Reader" },
};

export function BindDriveScreen() {
  const t = useT();
  const router = useRouter();
  const leave = (operation: string) => router.dismissTo({ pathname: "/", params: { operation } });
  const host: BindingHost = {
    screen: "bind-drive",
    // The default is stored before leaving, so the start route, entered with `fetchAll`, finds the
    // new source in place. With Veldo Sync on, this also waits for the server's answer.
    async onBound(source) {
      await setDefaultSource(source);
      leave("fetchAll");
    },
  };
  // Completes the OAuth way: `handleBind` only opens the provider's page, and the code comes back
  // here under the same screen name.
  useDriveReturn(host.screen, (source, code) => bindWithCode(host, source, code));

  const lackOf = useProviderHint();
  const hintOf = (source: string) => {
    const lack = lackOf(source);
    // A lack reported for the provider takes precedence over the fixed hint, so a row shows one
    // detail at most.
    if (lack) return t(lack);
    const hint = hints[source];
    // With the language "zh-CN", `webdav` shows its recommendation; with "en" it gets `undefined`,
    // while `docker`, which has no flag, shows its hint in both.
    return hint && (!hint.isForChinese || i18n.language.startsWith("zh")) ? t(hint.text) : undefined;
  };
  return (
    <View style={styles.screen}>
      <ScreenHeader title={t("Select data source")} onBack={null}>
        <Button label={t("Skip")} onPress={() => leave("skipBind")} />
      </ScreenHeader>
      <Text style={styles.note}>{t("Sync data to the cloud")}</Text>
      <ScrollView contentContainerStyle={styles.column}>
        {offeredSources.map(({ label, value }) => (
          <ListRow
            key={value}
            label={t(label)}
            detail={hintOf(value)}
            icon={<DriveLogo source={value} />}
            leadsOn
            onPress={() => requireSignIn(() => handleBind(host, value))}
          />
        ))}
      </ScrollView>
      <View style={styles.column}>
        <Button label={t("Manually enter token")} onPress={() => requireSignIn(() => enterToken(host))} />
        <Text style={[styles.note, styles.small]}>
          {t(
            "Veldo Reader has no affiliation, association, authorization, or endorsement with the aforementioned services. All product and company names are registered trademarks of their original owners.",
          )}
        </Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  column: { width: "100%", maxWidth: 720, alignSelf: "center" },
  note: { textAlign: "center", opacity: 0.7, paddingHorizontal: 20, paddingBottom: 12 },
  small: { fontSize: 11 },
});
