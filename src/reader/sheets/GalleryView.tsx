// A full-screen view of the book's pictures, one at a time.

import { useTheme } from "expo-router/react-navigation";
import { useEffect, useRef } from "react";
import { Modal, StyleSheet, View } from "react-native";
import { GestureHandlerRootView } from "react-native-gesture-handler";
import { useStore } from "zustand";
import { Button, type IconName } from "@/components/base/Button";
import { WholePicture } from "@/device/pictures/picture";
import { listenToBackButton } from "@/device/screen/backButton";
import { DialogFrame, useDialogFocus } from "@/device/screen/dialogFrame";
import { keys } from "@/device/screen/keys";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { ImagePager, type PagerHandle } from "../ImagePager";
import type { Gallery } from "./gallery";

/**
 * The gallery's store holds the pictures and the current index, and this view only draws them.
 * Swipes, arrow keys and buttons all end in `turnTo`, which also loads further chapters.
 */
export function GalleryView({ gallery, onClose }: { gallery: Gallery; onClose: () => void }) {
  const t = useT();
  const { colors } = useTheme();
  const frame = useDialogFocus();
  const { images, first, index } = useStore(gallery.shown);
  // Indexes may be negative, because pictures found before the first one push `first` down: with
  // `first` at -1 and five pictures, `last` is 3. With no pictures yet it is `first - 1`, so both
  // arrows count as useless.
  const last = first + images.length - 1;
  // Holds the newest `onClose`, so that the listener below is registered just once and still calls
  // the current function.
  const close = useRef(onClose);
  close.current = onClose;
  useEffect(() => listenToBackButton(() => close.current()), []);
  const pager = useRef<PagerHandle>(null);
  const step = (by: 1 | -1) => {
    // This check is what stops a step beyond the ends, since the dimmed buttons can still be
    // pressed.
    if (index + by < first || index + by > last) return;
    pager.current?.show(index + by);
    // Should the pager report the same index too, that second call does no harm: the chapter is
    // already the current one, so the book is not turned again.
    void gallery.turnTo(index + by);
  };
  const button = (icon: IconName, label: TextKey, onPress: () => void, isUseless = false) => (
    <Button
      kind="icon"
      {...{ icon, onPress }}
      label={t(label)}
      // Not `disabled`, which would take the keyboard focus away.
      aria-disabled={isUseless}
      style={{ backgroundColor: colors.card, opacity: isUseless ? 0.3 : 0.9 }}
    />
  );

  // The pager is mounted only when there are pictures. `Gallery.open` sets pictures and index
  // together, so `initialIndex` is already the tapped picture. Subtracting `first` turns an index
  // into a place in the array.
  return (
    <Modal transparent aria-label={t("Pictures")} onRequestClose={onClose}>
      <View
        style={[styles.screen, { backgroundColor: colors.background }]}
        {...keys({ ArrowLeft: () => step(-1), ArrowRight: () => step(1) })}
      >
        <DialogFrame frame={frame} title={t("Pictures")}>
          <GestureHandlerRootView style={styles.screen}>
            {images.length > 0 && (
              <ImagePager
                ref={pager}
                first={first}
                count={images.length}
                initialIndex={index}
                renderPage={(at, onAspect) => (
                  <WholePicture
                    source={images[at - first]?.source ?? ""}
                    label=""
                    onLoad={({ width, height }) => onAspect(width / height)}
                    onError={() => {}}
                  />
                )}
                onIndexChange={(at) => void gallery.turnTo(at)}
              />
            )}
          </GestureHandlerRootView>
          <View style={styles.close}>{button("x", "Back", onClose)}</View>
          <View style={styles.arrows}>
            {button("chevron-left", "Previous page", () => step(-1), index <= first)}
            {button("chevron-right", "Next page", () => step(1), index >= last)}
          </View>
        </DialogFrame>
      </View>
    </Modal>
  );
}

/**
 * The arrows keep the order from left to right in every language, to match the arrow keys, while
 * the close button follows the language's direction through `end`.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, overflow: "hidden" },
  close: { position: "absolute", top: 12, end: 12 },
  arrows: {
    position: "absolute",
    bottom: 20,
    alignSelf: "center",
    flexDirection: "row",
    direction: "ltr",
    gap: 24,
  },
});
