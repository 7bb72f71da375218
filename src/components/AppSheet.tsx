// The look and behaviour of the app's bottom sheets: heading, height, movement, backdrop, Back, keyboard. It opens when
// it is drawn and says when it has gone; its owner then stops drawing it.

import {
  BottomSheetBackdrop,
  type BottomSheetBackdropProps,
  BottomSheetModal,
  useBottomSheetTimingConfigs,
} from "@gorhom/bottom-sheet";
import { useTheme } from "expo-router/react-navigation";
import { type ReactNode, useCallback, useEffect, useRef } from "react";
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
  children: ReactNode;
}

const widest = 640;

export function AppSheet({ title, height, onDismiss, onOpen, ...options }: AppSheetProps) {
  const { canDrag = true, closesOnPressOutside = true, children } = options;
  const { colors } = useTheme();
  const insets = useSafeAreaInsets();
  const window = useWindowDimensions();
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  const animation = useBottomSheetTimingConfigs({ duration: isEinkMode ? 1 : 400 });
  const sheet = useRef<BottomSheetModal>(null);
  const frame = useDialogFocus();
  const { handleSheetPositionChange } = useBottomSheetModalBackHandler(sheet);

  useEffect(() => sheet.current?.present(), []);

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

  return (
    <BottomSheetModal
      ref={sheet}
      snapPoints={[Math.min(height + insets.bottom, window.height - insets.top)]}
      enableDynamicSizing={false}
      enablePanDownToClose={canDrag}
      enableHandlePanningGesture={canDrag}
      enableContentPanningGesture={canDrag}
      stackBehavior="push"
      animationConfigs={animation}
      backdropComponent={backdrop}
      backgroundStyle={[
        { backgroundColor: colors.card },
        isEinkMode && [styles.eink, { borderColor: colors.text }],
      ]}
      handleIndicatorStyle={{ backgroundColor: colors.notification }}
      style={{ marginHorizontal: Math.max(0, (window.width - widest) / 2) }}
      accessible={false}
      onAnimate={(_from, to) => handleSheetPositionChange(to)}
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
        <Text isBold numberOfLines={2} style={styles.title}>
          {title}
        </Text>
        <View style={[styles.content, { paddingBottom: insets.bottom }]}>{children}</View>
      </DialogFrame>
    </BottomSheetModal>
  );
}

const styles = StyleSheet.create({
  eink: { borderWidth: 2, borderBottomWidth: 0 },
  title: { fontSize: 18, textAlign: "center", paddingHorizontal: 20, paddingBottom: 10 },
  content: { flex: 1, minHeight: 0 },
});
