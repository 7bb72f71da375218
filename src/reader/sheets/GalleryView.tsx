// One picture of the gallery over the whole screen. A swipe or an arrow leads to the next, a double tap zooms.

import { useTheme } from "expo-router/react-navigation";
import { useEffect, useRef } from "react";
import { Image, Modal, StyleSheet, useWindowDimensions, View } from "react-native";
import { Gesture, GestureDetector, GestureHandlerRootView } from "react-native-gesture-handler";
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { useStore } from "zustand";
import { Button, type IconName } from "@/components/base/Button";
import { listenToBackButton } from "@/device/screen/backButton";
import { DialogFrame, useDialogFocus } from "@/device/screen/dialogFrame";
import { keys } from "@/device/screen/keys";
import { useT } from "@/locales/i18n";
import type { Gallery } from "./gallery";

export function GalleryView({ gallery, onClose }: { gallery: Gallery; onClose: () => void }) {
  const t = useT();
  const { colors } = useTheme();
  const frame = useDialogFocus();
  const { images, index } = useStore(gallery.shown);
  const close = useRef(onClose);
  close.current = onClose;
  useEffect(() => listenToBackButton(() => close.current()), []);
  const image = images[index];
  const step = (by: 1 | -1) => void gallery.step(by);
  const button = (icon: IconName, label: string, onPress: () => void, isUseless = false) => (
    <Button
      kind="icon"
      {...{ icon, onPress }}
      label={t(label)}
      // It keeps the focus, and with it the keys.
      aria-disabled={isUseless}
      style={{ backgroundColor: colors.card, opacity: isUseless ? 0.3 : 0.9 }}
    />
  );

  return (
    <Modal transparent onRequestClose={onClose}>
      <View
        style={[styles.screen, { backgroundColor: colors.background }]}
        {...keys({ ArrowLeft: () => step(-1), ArrowRight: () => step(1) })}
      >
        <DialogFrame frame={frame} title={t("Pictures")}>
          <GestureHandlerRootView style={styles.screen}>
            {image && <ZoomablePicture key={image.source} source={image.source} onStep={step} />}
          </GestureHandlerRootView>
          <View style={styles.close}>{button("x", "Back", onClose)}</View>
          <View style={styles.arrows}>
            {button("chevron-left", "Previous page", () => step(-1), index === 0)}
            {button("chevron-right", "Next page", () => step(1), index >= images.length - 1)}
          </View>
        </DialogFrame>
      </View>
    </Modal>
  );
}

function ZoomablePicture({ source, onStep }: { source: string; onStep: (by: 1 | -1) => void }) {
  const { width, height } = useWindowDimensions();
  const zoom = useSharedValue(1);
  const x = useSharedValue(0);
  const y = useSharedValue(0);

  /** So far that no edge of the zoomed picture's box comes into the screen. */
  const within = (shift: number, side: number, scale: number) => {
    "worklet";
    const room = (side * (scale - 1)) / 2;
    return Math.min(Math.max(shift, -room), room);
  };
  const settle = (scale: number, toX: number, toY: number) => {
    "worklet";
    zoom.value = withTiming(scale);
    x.value = withTiming(within(toX, width, scale));
    y.value = withTiming(within(toY, height, scale));
  };
  const pan = Gesture.Pan()
    .onChange(({ changeX, changeY }) => {
      x.value += changeX;
      if (zoom.value > 1) y.value += changeY;
    })
    .onEnd(({ translationX, velocityX }) => {
      const isSwipe = zoom.value === 1 && Math.abs(translationX + velocityX / 4) > Math.min(width / 4, 150);
      if (isSwipe) scheduleOnRN(onStep, translationX < 0 ? 1 : -1);
      settle(zoom.value, x.value, y.value);
    });
  const pinch = Gesture.Pinch()
    .onChange(({ scaleChange }) => {
      zoom.value = Math.min(Math.max(zoom.value * scaleChange, 1), 6);
    })
    .onEnd(() => settle(zoom.value, x.value, y.value));
  const doubleTap = Gesture.Tap()
    .numberOfTaps(2)
    .maxDistance(20)
    // What was tapped stays under the finger.
    .onEnd((tap) => settle(zoom.value > 1 ? 1 : 2.5, (width / 2 - tap.x) * 1.5, (height / 2 - tap.y) * 1.5));
  const movement = useAnimatedStyle(() => ({
    transform: [{ translateX: x.value }, { translateY: y.value }, { scale: zoom.value }],
  }));

  return (
    <GestureDetector gesture={Gesture.Simultaneous(pan, pinch, doubleTap)}>
      <View style={styles.screen}>
        <Animated.View style={[styles.picture, movement]}>
          <Image source={{ uri: source }} resizeMode="contain" alt="" style={styles.screen} />
        </Animated.View>
      </View>
    </GestureDetector>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, overflow: "hidden" },
  picture: { flex: 1, pointerEvents: "none" },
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
