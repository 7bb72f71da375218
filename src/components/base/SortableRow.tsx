// A row of a sortable list, with the handle that moves it.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { type ReactNode, type RefObject, useMemo } from "react";
import { StyleSheet, View } from "react-native";
import { Gesture, GestureDetector } from "react-native-gesture-handler";
import Animated from "react-native-reanimated";
import { keys } from "@/device/screen/keys";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { Text } from "./Text";
import type { RowDragActions } from "./useRowDrag";

interface SortableRowProps {
  /**
   * The row's place in the current order, counted from 0.
   */
  index: number;
  /** The translated text. */
  label: string;
  height: number;
  /**
   * Drawn as the bottom margin. Height and gap together are the distance from row to row, 55 + 10
   * = 65, which the list also passes to `useRowDrag`; the two have to agree.
   */
  gap: number;
  /** The row's vertical offset from its position. */
  shift: number;
  /**
   * During a drag, each row but the dragged one is "yielding", even if its shift is 0. If row 1 is
   * dragged to place 3, rows 2 and 3 have a shift of -65 and the others stay. Without a drag, all
   * rows are "resting".
   */
  state: "resting" | "dragged" | "yielding";
  /**
   * The list refills this ref on each render. Read `current` only when an event arrives, as a copy
   * taken earlier could move rows by an outdated order.
   */
  actions: RefObject<RowDragActions & { move: (from: number, to: number) => void }>;
  children?: ReactNode;
}

export function SortableRow(props: SortableRowProps) {
  const { index, label, height, gap, shift, state, actions, children } = props;
  const t = useT();
  const { colors } = useTheme();
  // In this mode rows jump to their places without a transition, and the dragged row is marked by
  // its border colour instead of a shadow.
  const isEinkMode = useManagerStore((store) => store.isEinkMode);
  // Memoised so that the re-renders during a drag keep the same gesture; only a new index or ref
  // builds another. `runOnJS(true)` is needed because the callbacks call ordinary JavaScript
  // functions through the ref. With a minimum distance of 0, the drag does not wait for the finger
  // to travel.
  const gesture = useMemo(
    () =>
      Gesture.Pan()
        .runOnJS(true)
        .minDistance(0)
        .onStart(({ absoluteY }) => actions.current.start(index, absoluteY))
        .onUpdate(({ translationY, absoluteY }) => actions.current.follow(translationY, absoluteY))
        .onEnd(() => actions.current.end()),
    [index, actions],
  );

  return (
    <Animated.View
      style={[
        styles.row,
        { height, marginBottom: gap, backgroundColor: colors.card, borderColor: colors.border },
        { transform: [{ translateY: shift }] },
        // Only the other rows are animated: the dragged row follows the finger, and after the drop all rows are in
        // their places.
        {
          transitionProperty: "transform",
          transitionDuration: state === "yielding" && !isEinkMode ? 150 : 0,
        },
        state === "dragged" && (isEinkMode ? { borderColor: colors.text } : styles.lifted),
        state === "dragged" && styles.above,
      ]}
    >
      <Text numberOfLines={1} style={styles.label}>
        {label}
      </Text>
      {children}
      <GestureDetector gesture={gesture}>
        <View
          role="button"
          aria-label={t("Move {{name}}", { name: label })}
          tabIndex={0}
          {...keys({
            // Needs no check for the ends of the list, because the list's `move` ignores targets
            // outside it: the first row asks for -1 here, and in a list of three the last row asks
            // for 3 below.
            ArrowUp: () => actions.current.move(index, index - 1),
            ArrowDown: () => actions.current.move(index, index + 1),
          })}
          style={styles.handle}
        >
          <Feather name="menu" size={20} color={colors.text} />
        </View>
      </GestureDetector>
    </Animated.View>
  );
}

/**
 * The handle is 52 wide and as high as the row, so the area to grab is much larger than its icon
 * of 20.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: "row",
    alignItems: "center",
    gap: 10,
    paddingStart: 16,
    borderWidth: 1,
    borderRadius: 12,
  },
  lifted: { boxShadow: "0 4px 16px rgba(0,0,0,0.2)" },
  above: { zIndex: 1 },
  label: { flex: 1, fontSize: 16 },
  handle: { width: 52, height: "100%", alignItems: "center", justifyContent: "center", cursor: "pointer" },
});
