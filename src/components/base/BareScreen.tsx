// A screen that has only its title and a way back.

import { StyleSheet } from "react-native";
import { useT } from "@/locales/i18n";
import { ScreenHeader } from "./ScreenHeader";
import { View } from "./View";

/** `title` is a text key, `name` somebody's own words, such as the name of a book. */
export function BareScreen({ title = "", name }: { title?: string; name?: string }) {
  const t = useT();
  return (
    <View style={styles.screen}>
      <ScreenHeader title={name ?? t(title)} />
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1 } });
