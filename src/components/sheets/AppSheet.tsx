// The base of all bottom sheets: title, height, animation, backdrop, Back button and keyboard. The sheet opens when it
// is mounted. Unmount it after `onDismiss`.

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
import { Boundary } from "../base/Boundary";
import { Text } from "../base/Text";
import { useOpenSheet } from "./openSheets";
import { useKeyboardHeight } from "./useKeyboardHeight";
import { useBottomSheetModalBackHandler } from "./useSheetBackHandler";

interface AppSheetProps {
  /** The translated title. */
  title: string;
  /** Hides the title if the content shows it already. Screen readers still announce it. */
  isTitleHidden?: boolean;
  /** The height of the open sheet, without the safe area at the bottom. */
  height: number;
  /** Called when the sheet has closed, whether it was dragged down or closed by Back or by a press outside. */
  onDismiss: () => void;
  /** Called when the opening animation has ended. */
  onOpen?: (isExpanded: boolean) => void;
  /** The sheet can be dragged up to full height. */
  canExpand?: boolean;
  /** Called when the sheet starts to close. */
  onLeave?: () => void;
  canDrag?: boolean;
  /** The user enters something here, so sheets that open automatically have to wait. */
  isForm?: boolean;
  /** Defaults to true, except for forms. */
  closesOnPressOutside?: boolean;
  /** Presses outside the sheet reach the screen behind it. */
  isScreenUsable?: boolean;
  children: ReactNode;
}

const maxWidth = 640;

const animation = {
  duration: 400,
  // In browsers, the first frame's timestamp can be earlier than the animation's start. The curve would then give a
  // large negative position.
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
  // Sheets are mounted at the app's root, so the theme of the component that opens them is passed on.
  const theme = useTheme();
  const { colors } = theme;
  const insets = useSafeAreaInsets();
  // Makes the sheet taller by the height of the keyboard.
  const covered = Math.max(insets.bottom, useKeyboardHeight());
  const window = useWindowDimensions();
  const beside = Math.max(insets.left, insets.right, (window.width - maxWidth) / 2);
  // One pixel less than the full height, because the bottom sheet library ignores a move to the very top, so a sheet
  // that has to shrink would stay too high.
  const full = window.height - insets.top - 1;
  const open = Math.min(height + covered, full);
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  const frame = useDialogFocus();
  const closer = useSheetCloser();
  const { handleSheetPositionChange } = useBottomSheetModalBackHandler(closer);

  useEffect(() => {
    closer.current.sheet?.present();
    // So that Back closes the sheet even before the animation has started.
    handleSheetPositionChange(0);
  }, [closer, handleSheetPositionChange]);

  // Closes the sheet when another screen opens.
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

  // The sheet can only be dragged by its title, because the content scrolls.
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
      style={{ marginHorizontal: beside }}
      accessible={false}
      accessibilityRole="none"
      accessibilityLabel=""
      onAnimate={(_from, to) => {
        if (closer.current.isMounted && to < 0) {
          handleSheetPositionChange(to);
          Keyboard.dismiss();
          onLeave?.();
        }
        closer.current.moveTo(to);
      }}
      onChange={(index) => {
        closer.current.moveTo(index);
        if (!closer.current.isMounted) return;
        handleSheetPositionChange(index);
        if (index >= 0) onOpen?.(index > 0);
      }}
      onDismiss={() => {
        if (closer.current.isMounted) onDismiss();
      }}
    >
      <DialogFrame frame={frame} title={title}>
        <ThemeProvider value={theme}>
          <View style={[styles.content, { paddingBottom: covered }]}>
            <Boundary>{children}</Boundary>
          </View>
        </ThemeProvider>
      </DialogFrame>
    </BottomSheetModal>
  );
}

/** Replaces the library's background, which has an English accessible name. */
function Background({ style }: BottomSheetBackgroundProps) {
  return <View style={[styles.background, style]} />;
}

function Shade() {
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  return isEinkMode ? null : <View style={[StyleSheet.absoluteFill, styles.shade]} />;
}

/**
 * Closes a sheet at any time. The library ignores `dismiss` before the opening animation has started, and may reopen a
 * sheet whose content changes while it closes. So `dismiss` is repeated until the sheet stays closed.
 */
function useSheetCloser() {
  const closer = useRef({
    sheet: null as BottomSheetModal | null,
    isMoving: false,
    isUnwanted: false,
    /** Whether the component that opened the sheet is still mounted and expects callbacks. */
    isMounted: true,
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
    current.isMounted = true;
    return () => {
      current.isMounted = false;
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
