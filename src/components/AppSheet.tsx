// The look and behaviour of the app's bottom sheets: heading, height, movement, backdrop, Back, keyboard. It opens when
// it is drawn and says when it has gone; its owner then stops drawing it.

import {
  BottomSheetBackdrop,
  type BottomSheetBackdropProps,
  BottomSheetModal,
  useBottomSheetTimingConfigs,
} from "@gorhom/bottom-sheet";
import { useTheme } from "expo-router/react-navigation";
import { type ReactNode, type RefObject, useCallback, useEffect, useRef } from "react";
import { Keyboard, StyleSheet, useWindowDimensions, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { DialogFrame, useDialogFocus } from "@/device/dialogFrame";
import { useManagerStore } from "@/stores/managerStore";
import { Text } from "./Text";
import { useBottomSheetModalBackHandler } from "./useSheetBackHandler";

interface AppSheetProps {
  /** Translated. */
  title: string;
  /** Of the open sheet, without the space that the device keeps at its lower edge. */
  height: number;
  /** The sheet has gone: dragged down, by Back, or by a press outside. */
  onDismiss: () => void;
  /** The sheet stands in its open position. */
  onOpen?: () => void;
  canDrag?: boolean;
  closesOnPressOutside?: boolean;
  /** Presses outside reach the screen beneath. */
  isScreenUsable?: boolean;
  children: ReactNode;
}

const widest = 640;

export function AppSheet({ title, height, onDismiss, onOpen, ...options }: AppSheetProps) {
  const { canDrag = true, closesOnPressOutside = true, isScreenUsable = false, children } = options;
  const { colors } = useTheme();
  const insets = useSafeAreaInsets();
  const window = useWindowDimensions();
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  const animation = useBottomSheetTimingConfigs({ duration: isEinkMode ? 1 : 400 });
  const sheet = useRef<BottomSheetModal>(null);
  const frame = useDialogFocus();
  const closer = useSheetCloser(sheet);
  const { handleSheetPositionChange } = useBottomSheetModalBackHandler(closer);

  useEffect(() => {
    sheet.current?.present();
    // Back counts from the first moment.
    handleSheetPositionChange(0);
  }, [handleSheetPositionChange]);

  const backdrop = useCallback(
    (props: BottomSheetBackdropProps) => (
      <BottomSheetBackdrop
        {...props}
        appearsOnIndex={0}
        disappearsOnIndex={-1}
        opacity={isEinkMode ? 0 : 0.48}
        pressBehavior={closesOnPressOutside ? "close" : "none"}
        accessible={false}
        accessibilityRole="none"
        accessibilityLabel=""
      />
    ),
    [isEinkMode, closesOnPressOutside],
  );

  // The heading is what a finger or the mouse drags the sheet by: the rest scrolls.
  const heading = useCallback(
    () => (
      <View style={styles.heading}>
        <View style={[styles.handle, { backgroundColor: colors.notification }]} />
        <Text isBold numberOfLines={2} style={styles.title}>
          {title}
        </Text>
      </View>
    ),
    [title, colors],
  );

  return (
    <BottomSheetModal
      ref={sheet}
      snapPoints={[Math.min(height + insets.bottom, window.height - insets.top)]}
      enableDynamicSizing={false}
      enablePanDownToClose={canDrag}
      enableHandlePanningGesture={canDrag}
      enableContentPanningGesture={false}
      stackBehavior="push"
      animationConfigs={animation}
      backdropComponent={isScreenUsable ? Shade : backdrop}
      backgroundStyle={[
        { backgroundColor: colors.card },
        isEinkMode && [styles.eink, { borderColor: colors.text }],
      ]}
      handleComponent={heading}
      style={{ marginHorizontal: Math.max(0, (window.width - widest) / 2) }}
      accessible={false}
      accessibilityRole="none"
      accessibilityLabel=""
      onAnimate={(_from, to) => {
        handleSheetPositionChange(to);
        closer.current.startMoving();
      }}
      onChange={(index) => {
        handleSheetPositionChange(index);
        if (index >= 0) onOpen?.();
      }}
      onDismiss={() => {
        Keyboard.dismiss();
        onDismiss();
      }}
    >
      <DialogFrame frame={frame} title={title}>
        <View style={[styles.content, { paddingBottom: insets.bottom }]}>{children}</View>
      </DialogFrame>
    </BottomSheetModal>
  );
}

function Shade() {
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  return isEinkMode ? null : <View style={[StyleSheet.absoluteFill, styles.shade]} />;
}

/** The sheet cannot be closed before it moves; it then closes as soon as it does. */
function useSheetCloser(sheet: RefObject<BottomSheetModal | null>) {
  const state = useRef({ isMoving: false, isUnwanted: false });
  return useRef({
    dismiss() {
      if (state.current.isMoving) sheet.current?.dismiss();
      else state.current.isUnwanted = true;
    },
    startMoving() {
      state.current.isMoving = true;
      if (state.current.isUnwanted) sheet.current?.dismiss();
      state.current.isUnwanted = false;
    },
  });
}

const styles = StyleSheet.create({
  shade: { backgroundColor: "black", opacity: 0.48, pointerEvents: "none" },
  eink: { borderWidth: 2, borderBottomWidth: 0 },
  heading: { alignItems: "center", gap: 10, paddingHorizontal: 20, paddingVertical: 10 },
  handle: { width: 32, height: 4, borderRadius: 2 },
  title: { fontSize: 18, textAlign: "center" },
  content: { flex: 1, minHeight: 0 },
});
