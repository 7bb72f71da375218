// Names the sign-in providers that the account server has no registration for.
//
// The server's answer comes while the user already looks for a button. So this stands below all of them, and takes no
// room from them: a button that moves is missed, or another one is pressed.

import { StyleSheet } from "react-native";
import { useT } from "@/locales/i18n";
import { Text } from "../base/Text";
import type { LoginOption } from "./loginOptions";
import { useProviderHint } from "./useProviderHint";

export function UnreadyProviders({ among }: { among: readonly LoginOption[] }) {
  const t = useT();
  const lackOf = useProviderHint();
  const unready = among.filter(({ value }) => lackOf(value));
  const lack = unready[0] && lackOf(unready[0].value);
  if (!lack) return null;
  return (
    <Text style={styles.text}>
      {unready.map(({ label }) => t(label)).join(", ")}: {t(lack)}
    </Text>
  );
}

const styles = StyleSheet.create({ text: { fontSize: 13, opacity: 0.7, textAlign: "center" } });
