// The look and behaviour of the app's bottom sheets: heading, height, movement, backdrop, Back, keyboard. It opens when
// it is drawn and says when it has gone; its owner then stops drawing it.

import {
  BottomSheetBackdrop,
  type BottomSheetBackdropProps,
  type BottomSheetBackgroundProps,
  BottomSheetModal,
} from "@gorhom/bottom-sheet";
import { ThemeProvider, useFocusEffect } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { type ReactNode, useCallback, useEffect, useLayoutEffect, useRef } from "react";
import { Keyboard, StyleSheet, useWindowDimensions, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { DialogFrame, useDialogFocus } from "@/device/screen/dialogFrame";
import { useManagerStore } from "@/stores/managerStore";
import { Text } from "../base/Text";
import { useOpenSheet } from "./openSheets";
import { useKeyboardHeight } from "./useKeyboardHeight";
import { useBottomSheetModalBackHandler } from "./useSheetBackHandler";

interface AppSheetProps {
  /** Translated. */
  title: string;
  /** Its content says it already. */
  isTitleHidden?: boolean;
  /** Of the open sheet, without the space that the device keeps at its lower edge. */
  height: number;
  /** The sheet has gone: dragged down, by Back, or by a press outside. */
  onDismiss: () => void;
  /** The sheet stands in its open position. */
  onOpen?: (isExpanded: boolean) => void;
  /** It can be dragged up to the whole height of the window. */
  canExpand?: boolean;
  /** It has begun to move away. */
  onLeave?: () => void;
  canDrag?: boolean;
  /** Something is filled in here: nothing that comes by itself may take the sheet's place. */
  isForm?: boolean;
  /** As a rule it does, unless it is a form. */
  closesOnPressOutside?: boolean;
  /** Presses outside reach the screen beneath. */
  isScreenUsable?: boolean;
  children: ReactNode;
}

const widest = 640;

const animation = {
  duration: 400,
  // A browser's first frame may be dated before the start, where this curve would throw the sheet the wrong way.
  easing: (time: number) => {
    "worklet";
    return 1 - 2 ** (-10 * Math.max(0, time));
  },
};

export function AppSheet({
  title,
  isTitleHidden,
  height,
  onDismiss,
  onOpen,
  onLeave,
  canExpand,
  ...options
}: AppSheetProps) {
  const { canDrag = true, isForm = false, isScreenUsable = false, children } = options;
  const { closesOnPressOutside = !isForm } = options;
  useOpenSheet({ isForm, isScreenUsable });
  // A sheet is drawn at the app's root, and keeps the colours of the place that opened it.
  const theme = useTheme();
  const { colors } = theme;
  const insets = useSafeAreaInsets();
  // The sheet grows by what the keyboard covers.
  const covered = Math.max(insets.bottom, useKeyboardHeight());
  const window = useWindowDimensions();
  // The sheet package ignores a move to the very top: a sheet that had to shrink would keep its old place.
  const full = window.height - insets.top - 1;
  const open = Math.min(height + covered, full);
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  const frame = useDialogFocus();
  const closer = useSheetCloser();
  const { handleSheetPositionChange } = useBottomSheetModalBackHandler(closer);

  useEffect(() => {
    closer.current.sheet?.present();
    // Back counts from the first moment.
    handleSheetPositionChange(0);
  }, [closer, handleSheetPositionChange]);

  // It does not go along to another screen.
  useFocusEffect(useCallback(() => () => closer.current.dismiss(), [closer]));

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
        {!isTitleHidden && (
          <Text isBold numberOfLines={3} style={[styles.title, { color: colors.text }]}>
            {title}
          </Text>
        )}
      </View>
    ),
    [title, isTitleHidden, colors],
  );

  return (
    <BottomSheetModal
      ref={(sheet) => {
        closer.current.sheet = sheet ?? closer.current.sheet;
      }}
      snapPoints={canExpand && open < full ? [open, full] : [open]}
      enableDynamicSizing={false}
      enablePanDownToClose={canDrag}
      enableHandlePanningGesture={canDrag}
      enableContentPanningGesture={false}
      stackBehavior="push"
      animationConfigs={animation}
      backdropComponent={isScreenUsable ? Shade : backdrop}
      backgroundComponent={Background}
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
        if (closer.current.isOwned && to < 0) {
          handleSheetPositionChange(to);
          Keyboard.dismiss();
          onLeave?.();
        }
        closer.current.moveTo(to);
      }}
      onChange={(index) => {
        closer.current.moveTo(index);
        if (!closer.current.isOwned) return;
        handleSheetPositionChange(index);
        if (index >= 0) onOpen?.(index > 0);
      }}
      onDismiss={() => {
        if (closer.current.isOwned) onDismiss();
      }}
    >
      <DialogFrame frame={frame} title={title}>
        <ThemeProvider value={theme}>
          <View style={[styles.content, { paddingBottom: covered }]}>{children}</View>
        </ThemeProvider>
      </DialogFrame>
    </BottomSheetModal>
  );
}

/** The sheet's own one has an English name that is read aloud. */
function Background({ style }: BottomSheetBackgroundProps) {
  return <View style={[styles.background, style]} />;
}

function Shade() {
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  return isEinkMode ? null : <View style={[StyleSheet.absoluteFill, styles.shade]} />;
}

/**
 * Closes a sheet at any time. The sheet itself cannot be closed before it moves, and one that is closed on its way up may
 * come up all the same when its content changes meanwhile: it is told again until it stays down.
 */
function useSheetCloser() {
  const closer = useRef({
    sheet: null as BottomSheetModal | null,
    isMoving: false,
    isUnwanted: false,
    /** Its owner draws it, and wants to hear of it. */
    isOwned: true,
    dismiss() {
      this.isUnwanted = true;
      if (this.isMoving) this.sheet?.dismiss();
    },
    moveTo(index: number) {
      this.isMoving = true;
      if (this.isUnwanted && index >= 0) this.sheet?.dismiss();
    },
  });
  useLayoutEffect(() => {
    const { current } = closer;
    current.isOwned = true;
    return () => {
      current.isOwned = false;
      current.dismiss();
    };
  }, []);
  return closer;
}

const styles = StyleSheet.create({
  background: { borderRadius: 15, pointerEvents: "none" },
  shade: { backgroundColor: "black", opacity: 0.48, pointerEvents: "none" },
  eink: { borderWidth: 2, borderBottomWidth: 0 },
  heading: { alignItems: "center", gap: 10, paddingHorizontal: 20, paddingVertical: 10 },
  handle: { width: 32, height: 4, borderRadius: 2 },
  title: { fontSize: 18, textAlign: "center" },
  content: { flex: 1, minHeight: 0 },
});
