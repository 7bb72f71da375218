// The readers' floating buttons. They slide in and out together with the bars.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { type ComponentType, useEffect } from "react";
import { type ColorValue, StyleSheet, useWindowDimensions, View } from "react-native";
import Animated, {
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withDelay,
  withTiming,
} from "react-native-reanimated";
import { Button } from "@/components/base/Button";
import { MaterialIcons } from "@/components/base/MaterialIcons";
import { themes } from "@/components/base/themes";
import { type FloatingButtonList, orderFloatingButtons } from "@/kit/settings/floatingButtons";
import { blendWithBackground } from "@/kit/util/colors";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { textColorOn } from "./ReaderTheme";
import { darker, hexOf, isDarkColor, withOpacity } from "./readerColors";
import { leaveReader } from "./session/leaveReader";
import { toggleBookmark } from "./toggleBookmark";

export interface FloatingButton {
  title: TextKey;
  theme: keyof typeof themes;
  Icon: ComponentType<{ color: ColorValue }>;
  press: () => void;
  /** Whether the button is shown; always if this is missing. */
  isOffered?: (isAuthed: boolean) => boolean;
}

export type FloatingButtons = Partial<Record<(typeof FloatingButtonList)[number]["id"], FloatingButton>>;

const ownButtons: FloatingButtons = {
  bookmark: {
    title: "Bookmark",
    theme: "blue",
    Icon: BookmarkIcon,
    press: () => void toggleBookmark(useManagerStore.getState().currentBook),
  },
  exit: { title: "Exit", theme: "yellow", Icon: ExitIcon, press: leaveReader },
};

/** `more` has the buttons that only some readers offer. */
export function ReaderFloatingButton({ more }: { more?: FloatingButtons }) {
  const stored = useManagerStore((state) => state.sortedFloatingButtonList);
  const hidden = useManagerStore((state) => state.hiddenFloatingButtonList);
  const isAuthed = useManagerStore((state) => state.isAuthed);
  const buttons = new Map(Object.entries({ ...ownButtons, ...more }));
  const shown = orderFloatingButtons(stored).flatMap((id) => {
    const button = buttons.get(id);
    return button && !hidden.includes(id) && (button.isOffered?.(isAuthed) ?? true) ? [button] : [];
  });
  return (
    <View style={styles.layer}>
      {shown.map((button, index) => (
        <RoundButton key={button.title} button={button} index={index} />
      ))}
    </View>
  );
}

function RoundButton({ button, index }: { button: FloatingButton; index: number }) {
  const t = useT();
  const { background, icon } = useButtonColors(button.theme);
  const isHidden = useReaderStore((state) => state.isHideFloatingButton);
  const { width, height } = useWindowDimensions();
  // A phone in landscape has no room for a column.
  const isRow = width > height && height < 600;
  const movement = useSlide(isHidden, isRow, index);
  const place = isRow ? { bottom: 150, right: 40 + 80 * index } : { bottom: 160 + 80 * index, right: 40 };

  return (
    <Animated.View style={[styles.place, place, movement]} pointerEvents={isHidden ? "none" : "auto"}>
      <Button
        kind="icon"
        icon={<button.Icon color={icon} />}
        label={t(button.title)}
        aria-hidden={isHidden}
        // A hidden button must not keep the keyboard focus.
        disabled={isHidden}
        onPress={button.press}
        style={[styles.button, { backgroundColor: background }, isHidden && styles.hidden]}
      />
    </Animated.View>
  );
}

const curve = Easing.bezier(0.25, 0.1, 0.25, 1);

/** A column slides out to the right, a row to the bottom, one button after the other. */
function useSlide(isHidden: boolean, isRow: boolean, index: number) {
  const shift = useSharedValue(isHidden ? 1 : 0);
  useEffect(() => {
    const target = isHidden ? 1 : 0;
    shift.value = withDelay(50 * index, withTiming(target, { duration: 500, easing: curve }));
  }, [isHidden, index, shift]);
  return useAnimatedStyle(() => ({
    // Hides the part that would still show at the window's edge.
    opacity: Math.min(1, 2 - 2 * shift.value),
    transform: isRow ? [{ translateY: 280 * shift.value }] : [{ translateX: 80 * shift.value }],
  }));
}

function useButtonColors(theme: keyof typeof themes): { background: ColorValue; icon: ColorValue } {
  const { colors } = useTheme();
  const isDark = useManagerStore((state) => state.isDarkMode);
  const page = useReaderStore((state) => state.backgroundColor);
  const text = useReaderStore((state) => state.textColor);
  if (!page) return { background: themes[theme][isDark ? "darkCard" : "card"], icon: colors.text };
  const icon = textColorOn(page, text);
  // On a dark page a darker button would be invisible.
  const background = isDarkColor(page)
    ? blendWithBackground(withOpacity(icon, 0.2), hexOf(page))
    : darker(page);
  return { background, icon };
}

function BookmarkIcon({ color }: { color: ColorValue }) {
  const isMarked = useReaderStore((state) => state.isShowBookmark);
  const name = isMarked ? "bookmark-off-outline" : "bookmark-outline";
  return <MaterialIcons name={name} size={26} color={color} />;
}

function ExitIcon({ color }: { color: ColorValue }) {
  return <Feather name="log-out" size={23} color={color} />;
}

const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, overflow: "hidden", pointerEvents: "box-none" },
  place: { position: "absolute" },
  // Overrides the dimmed look of disabled buttons, which would show while the button slides out.
  button: { width: 60, height: 60, borderRadius: 30, opacity: 1 },
  // In a browser a disabled button lets its icon take clicks, and the icon's edge stays within the window.
  hidden: { pointerEvents: "none" },
});
