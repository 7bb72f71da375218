// A popup menu, anchored to the control that opened it.

import { useTheme } from "expo-router/react-navigation";
import { type ReactElement, type ReactNode, useEffect, useRef, useState } from "react";
import { Modal, Pressable, ScrollView, StyleSheet, useWindowDimensions, View } from "react-native";
import { listenToBackButton } from "@/device/screen/backButton";
import { DialogFrame, useDialogFocus } from "@/device/screen/dialogFrame";
import { useManagerStore } from "@/stores/managerStore";
import type { IconName } from "./Button";
import { ListRow } from "./ListRow";

/**
 * A position in window coordinates, as `measureInWindow` reports it.
 */
export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface PopupEntry {
  key: string;
  /** The translated text. */
  label: string;
  icon?: IconName | ReactElement;
  /**
   * Marks the entry with bold text and a check mark, and gives it the focus when the menu opens.
   */
  isCurrent?: boolean;
  /** The menu is closed by then. */
  onPress: () => void;
}

interface PopupMenuProps {
  /** The menu's accessible name, translated. */
  title: string;
  /** The control's position in the window. */
  anchor: Rect;
  entries?: readonly PopupEntry[];
  /** Menu content other than a list of entries, such as a slider. */
  children?: ReactNode;
  onClose: () => void;
}

/**
 * The space kept free between the menu and the window's edges.
 */
const edge = 10;
/**
 * Has to match the minimum height of `ListRow`, because the menu's direction is chosen from this
 * estimate before the menu is laid out.
 */
const rowHeight = 48;

/**
 * The state of a popup menu. Pass `anchor` as `ref` to the control that opens it; `place` is set while the menu is
 * open.
 */
export function usePopup() {
  const anchor = useRef<View>(null);
  const [place, setPlace] = useState<Rect | null>(null);
  return {
    anchor,
    place,
    // Measured at each opening, since the control may have moved by scrolling. The result arrives
    // in a callback, so `place` is set slightly later; if the control is not mounted, nothing
    // opens.
    open: () => anchor.current?.measureInWindow((x, y, width, height) => setPlace({ x, y, width, height })),
    close: () => setPlace(null),
  };
}

export function PopupMenu(props: PopupMenuProps) {
  // In this mode the menu appears without a fade and has a border instead of a shadow.
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  return (
    <Modal
      transparent
      aria-label={props.title}
      animationType={isEinkMode ? "none" : "fade"}
      onRequestClose={props.onClose}
    >
      <Menu {...props} isPlain={isEinkMode} />
    </Modal>
  );
}

/**
 * The modal's content: a pressable over the whole window that closes the menu on a tap outside,
 * and the menu on top of it. A control whose centre is in the right half of the window has the
 * menu aligned to its right edge, otherwise to its left.
 */
function Menu(props: PopupMenuProps & { isPlain: boolean }) {
  const { title, anchor, entries = [], onClose, isPlain, children } = props;
  const { colors } = useTheme();
  const window = useWindowDimensions();
  const frame = useDialogFocus();
  // Stays null if no entry is current; the focus is then not moved to a row.
  const current = useRef<View>(null);
  const close = useRef(onClose);
  // Updated on each render, so that the listener below, which is registered once, calls the latest
  // `onClose` and not the first one.
  close.current = onClose;
  useEffect(() => listenToBackButton(() => close.current()), []);
  // Delayed, because `DialogFrame` moves the focus to itself first.
  useEffect(() => {
    const timer = setTimeout(() => current.current?.focus());
    // Cancels the focus change if the menu is unmounted before the timer fires.
    return () => clearTimeout(timer);
  }, []);

  // The room under the control. In a window 800 high, a control at y = 600 with a height of 44
  // leaves 800 - 600 - 44 - 10 = 146.
  const below = window.height - anchor.y - anchor.height - edge;
  // Opens upwards only if the room below is too small and there is more above. The wanted height
  // is that of the entries, up to 200; without entries it is 200. With 146 below, five entries
  // want min(240, 200) = 200 and open upwards from y = 600, while two want 96 and open downwards.
  const opensUp = below < Math.min(entries.length * rowHeight || 200, 200) && anchor.y > below;
  const place = {
    ...(opensUp ? { bottom: window.height - anchor.y } : { top: anchor.y + anchor.height }),
    ...(anchor.x + anchor.width / 2 > window.width / 2
      ? { right: Math.max(edge, window.width - anchor.x - anchor.width) }
      : { left: Math.max(edge, anchor.x) }),
    minWidth: Math.min(Math.max(anchor.width, 140), window.width - 2 * edge),
    maxWidth: window.width - 2 * edge,
    maxHeight: Math.min(opensUp ? anchor.y - edge : below, 8.5 * rowHeight),
  };

  return (
    <>
      <Pressable aria-hidden focusable={false} onPress={onClose} style={StyleSheet.absoluteFill} />
      <View
        style={[
          styles.menu,
          place,
          { backgroundColor: colors.card },
          isPlain ? { borderWidth: 1, borderColor: colors.text } : styles.shadow,
        ]}
      >
        <DialogFrame frame={frame} title={title}>
          <ScrollView contentContainerStyle={styles.list}>
            {entries.map(({ key, label, icon, isCurrent = false, onPress }) => (
              <ListRow
                key={key}
                ref={isCurrent ? current : undefined}
                {...{ label, icon }}
                isChosen={isCurrent}
                color={colors.text}
                onPress={() => {
                  onClose();
                  onPress();
                }}
              />
            ))}
            {children}
          </ScrollView>
        </DialogFrame>
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  menu: { position: "absolute", borderRadius: 12 },
  shadow: { boxShadow: "0 4px 20px rgba(0,0,0,0.25)" },
  list: { paddingVertical: 6 },
});
