// A full-screen preview of a featured background with a download button. Not a modal, because that would cover the
// toasts.

import { useEffect, useEffectEvent, useState } from "react";
import { Image, StyleSheet, View } from "react-native";
import Animated, { SlideInDown } from "react-native-reanimated";
import { listenToBackButton } from "@/device/screen/backButton";
import { DialogFrame, useDialogFocus } from "@/device/screen/dialogFrame";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { Button } from "../../base/Button";
import { Text } from "../../base/Text";

/**
 * Covers the screen with one picture and leaves the download itself to its parent, which passes
 * `isDownloading` back in. Whether the picture is already stored comes from the reader store
 * instead, so the icon turns from "download" to "check" once `backgroundList` contains `id`. The
 * only state kept here is whether loading failed. The X button and the device's back button both
 * end in `onClose`.
 */
interface BackgroundPreviewProps {
  id: string;
  address: string;
  isDownloading: boolean;
  onDownload: () => void;
  onClose: () => void;
}

export function BackgroundPreview({
  id,
  address,
  isDownloading,
  onDownload,
  onClose,
}: BackgroundPreviewProps) {
  const t = useT();
  const frame = useDialogFocus();
  const [hasFailed, setFailed] = useState(false);
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  // Selecting a boolean instead of the list means that downloads of other pictures do not render
  // the preview again.
  const isDownloaded = useReaderStore((state) => state.backgroundList.includes(id));
  // The parent passes a new `onClose` with each render. The effect event calls the latest one, so
  // the effect below can subscribe once and still not use an outdated function.
  const close = useEffectEvent(onClose);
  // The returned function is the effect's cleanup, so listening ends when the preview is
  // unmounted.
  useEffect(() => listenToBackButton(() => close()), []);
  const round = { kind: "icon", color: "#ffffff", style: styles.button } as const;
  return (
    <Animated.View entering={isEinkMode ? undefined : SlideInDown} style={StyleSheet.absoluteFill}>
      <DialogFrame frame={frame} title={t("Background image")}>
        <Image
          source={{ uri: address }}
          resizeMode="contain"
          fadeDuration={0}
          style={styles.picture}
          onError={() => setFailed(true)}
          alt=""
        />
        {hasFailed && (
          <Text role="alert" style={styles.failure}>
            {t("Failed to load, please check your network connection")}
          </Text>
        )}
        <View style={styles.buttons}>
          <Button
            {...round}
            icon={isDownloaded ? "check" : "download"}
            label={t(isDownloaded ? "Background already downloaded" : "Download")}
            isBusy={isDownloading}
            onPress={onDownload}
          />
          <Button {...round} icon="x" label={t("Back")} onPress={onClose} />
        </View>
      </DialogFrame>
    </Animated.View>
  );
}

/**
 * The black background fills the bars that "contain" leaves beside or above a picture of another
 * shape.
 */
const styles = StyleSheet.create({
  picture: { flex: 1, backgroundColor: "#000000" },
  failure: { position: "absolute", top: "45%", start: 30, end: 30, color: "#ffffff", textAlign: "center" },
  // Above the area of the toasts.
  buttons: { position: "absolute", top: 6, end: 20, flexDirection: "row", gap: 12 },
  button: { backgroundColor: "rgba(70,70,70,0.8)" },
});
