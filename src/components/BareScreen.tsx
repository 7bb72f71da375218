// A screen that has only its title and a way back.

import { StyleSheet } from "react-native";
import { useT } from "@/locales/i18n";
import { ScreenHeader } from "./ScreenHeader";
import { View } from "./View";

export function BareScreen({ title }: { title: string }) {
  const t = useT();
  return (
    <View style={styles.screen}>
      <ScreenHeader title={t(title)} />
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1 } });
