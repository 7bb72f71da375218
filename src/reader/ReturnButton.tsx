// After a jump: back to where the reader was.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { Pressable, StyleSheet } from "react-native";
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
    <Pressable
      role="button"
      aria-label={t("Back to where you were")}
      onPress={goBack}
      style={[styles.button, { backgroundColor }]}
    >
      <Feather name="corner-up-left" size={22} color={color} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: {
    position: "absolute",
    right: 20,
    bottom: 40,
    width: 48,
    height: 48,
    borderRadius: 24,
    alignItems: "center",
    justifyContent: "center",
    boxShadow: "0 1px 6px rgba(0,0,0,0.25)",
  },
});
