// The base of screens for sorting a list. The new order is stored only with "Confirm".

import { useRouter } from "expo-router";
import type { ComponentProps } from "react";
import { StyleSheet } from "react-native";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { Button } from "../base/Button";
import { ScreenHeader } from "../base/ScreenHeader";
import { SortableList } from "../base/SortableList";
import { View } from "../base/View";

interface OrderEditorProps extends ComponentProps<typeof SortableList> {
  title: TextKey;
  /** Stores the order. The screen closes afterwards. */
  onConfirm: () => void;
}

export function OrderEditor({ title, onConfirm, ...list }: OrderEditorProps) {
  const t = useT();
  const router = useRouter();
  const confirm = () => {
    onConfirm();
    if (router.canGoBack()) router.back();
    else router.replace("/");
  };
  return (
    <View style={styles.screen}>
      <ScreenHeader title={t(title)}>
        <Button label={t("Confirm")} onPress={confirm} />
      </ScreenHeader>
      <SortableList {...list} />
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
});
