// The screen of an order that the user arranges: nothing is stored before "Confirm".

import { useRouter } from "expo-router";
import type { ComponentProps } from "react";
import { Pressable, StyleSheet } from "react-native";
import { useT } from "@/locales/i18n";
import { ScreenHeader } from "../base/ScreenHeader";
import { SortableList } from "../base/SortableList";
import { Text } from "../base/Text";
import { useAccent } from "../base/themes";
import { View } from "../base/View";

interface OrderEditorProps extends ComponentProps<typeof SortableList> {
  title: string;
  /** Stores the order; the screen closes then. */
  onConfirm: () => void;
}

export function OrderEditor({ title, onConfirm, ...list }: OrderEditorProps) {
  const t = useT();
  const router = useRouter();
  const accent = useAccent();
  const confirm = () => {
    onConfirm();
    if (router.canGoBack()) router.back();
    else router.replace("/");
  };
  return (
    <View style={styles.screen}>
      <ScreenHeader title={t(title)}>
        <Pressable role="button" onPress={confirm} style={styles.confirm}>
          <Text style={{ color: accent.text, fontSize: 15 }}>{t("Confirm")}</Text>
        </Pressable>
      </ScreenHeader>
      <SortableList {...list} />
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  confirm: { minHeight: 44, minWidth: 44, justifyContent: "center", paddingHorizontal: 10 },
});
