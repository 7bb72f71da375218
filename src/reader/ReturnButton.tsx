// After a jump: back to where the reader was.

import { useTheme } from "expo-router/react-navigation";
import { StyleSheet } from "react-native";
import { Button } from "@/components/base/Button";
import { useT } from "@/locales/i18n";
import { useReaderStore, type WebViewRef } from "@/stores/readerStore";
import { WebViewUtil } from "./bridge/webViewUtil";

export function ReturnButton({ webView }: { webView: WebViewRef }) {
  const t = useT();
  const { colors } = useTheme();
  const isShown = useReaderStore((state) => state.isShowReturnButton);
  const target = useReaderStore((state) => state.returnPosition);
  const color = useReaderStore((state) => state.textColor) || colors.text;
  const backgroundColor = useReaderStore((state) => state.backgroundColor) || colors.card;
  if (!isShown || !target) return null;

  const goBack = () => {
    WebViewUtil.goToPosition(webView, target);
    useReaderStore.setState({ returnPosition: null, isShowReturnButton: false, isJumping: false });
  };
  return (
    <Button
      kind="icon"
      icon="corner-up-left"
      label={t("Back to where you were")}
      color={color}
      onPress={goBack}
      style={[styles.button, { backgroundColor }]}
    />
  );
}

const styles = StyleSheet.create({
  button: {
    position: "absolute",
    right: 20,
    bottom: 40,
    boxShadow: "0 1px 6px rgba(0,0,0,0.25)",
  },
});
