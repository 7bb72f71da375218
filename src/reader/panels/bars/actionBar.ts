// The pages of the reader menu, and the bars' size and entrance animation.

import { useEffect } from "react";
import { Easing, useAnimatedStyle, useSharedValue, withTiming } from "react-native-reanimated";
import type { IconName } from "@/components/base/Button";
import type { TextKey } from "@/locales/textKey";
import { useManagerStore } from "@/stores/managerStore";

interface ReaderAction {
  key: string;
  title: TextKey;
  icon: IconName;
  /** Not available in the comic and PDF readers. */
  needsEngine?: boolean;
}

export const ReaderActionConfig: readonly ReaderAction[] = [
  { key: "content", title: "Content", icon: "columns" },
  { key: "note", title: "Note", icon: "clipboard", needsEngine: true },
  { key: "bookmark", title: "Bookmark", icon: "bookmark" },
  { key: "theme", title: "Theme", icon: "sun", needsEngine: true },
  { key: "setting", title: "Setting", icon: "type" },
];

export const sliderRowHeight = 75;

export const actionBarHeight = sliderRowHeight + 65;

const curve = Easing.bezier(0.25, 0.46, 0.45, 0.94);

/** Slides a bar in from `distance` pixels below its place. */
export function useSlideIn(distance: number) {
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  const shift = useSharedValue(isEinkMode ? 0 : distance);
  useEffect(() => {
    shift.value = withTiming(0, { duration: 450, easing: curve });
  }, [shift]);
  return useAnimatedStyle(() => ({ transform: [{ translateY: shift.value }] }));
}
