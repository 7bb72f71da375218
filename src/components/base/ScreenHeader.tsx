// A screen's header: back button, title, and an optional control at the end.

import { useFocusEffect, useRouter } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { type ReactNode, useCallback, useRef } from "react";
import { StyleSheet, View } from "react-native";
import { listenToBackButton, listenToEscape } from "@/device/screen/backButton";
import { useT } from "@/locales/i18n";
import { Button } from "./Button";
import { Chevron } from "./Chevron";
import { MaxFontSize, Text } from "./Text";

interface ScreenHeaderProps {
  /** The translated title. */
  title: string;
  /** The control at the end. */
  children?: ReactNode;
  /**
   * Replaces the navigation to the previous screen. Null hides the back button, for steps that only the control at the
   * end finishes.
   */
  onBack?: (() => void) | null;
}

export function ScreenHeader({ title, children, onBack }: ScreenHeaderProps) {
  const t = useT();
  const { colors } = useTheme();
  const goBack = useGoBack();
  useWayBack(onBack);

  return (
    <View style={styles.header}>
      {onBack === null ? (
        <View style={styles.end} />
      ) : (
        <Button
          kind="icon"
          label={t("Back")}
          icon={<Chevron pointsBack size={25} color={colors.text} />}
          onPress={onBack ?? goBack}
        />
      )}
      <Text isBold role="heading" numberOfLines={3} style={styles.title}>
        {title}
      </Text>
      <MaxFontSize value={17}>
        <View style={styles.end}>{children}</View>
      </MaxFontSize>
    </View>
  );
}

/**
 * Makes the Escape key do what the back button does. The system's Back only needs this with an own `onBack`, since by
 * itself it leads to the previous screen.
 */
export function useWayBack(onBack?: (() => void) | null): void {
  const goBack = useGoBack();
  const latest = useRef(goBack);
  latest.current = onBack ?? goBack;
  const [isStep, hasArrow] = [!!onBack, onBack !== null];
  useFocusEffect(
    useCallback(() => {
      if (isStep) return listenToBackButton(() => latest.current());
      if (hasArrow) return listenToEscape(() => latest.current());
    }, [isStep, hasArrow]),
  );
}

export function useGoBack(): () => void {
  const router = useRouter();
  // A screen that was opened by its URL has no previous screen.
  return () => (router.canGoBack() ? router.back() : router.replace("/"));
}

const styles = StyleSheet.create({
  header: {
    flexDirection: "row",
    alignItems: "center",
    minHeight: 55,
    paddingHorizontal: 10,
    paddingVertical: 4,
  },
  title: { flex: 1, fontSize: 17, textAlign: "center" },
  end: { minWidth: 44, alignItems: "flex-end" },
});
