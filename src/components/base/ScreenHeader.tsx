// The top line of a screen: a way back, its title, and room for one control at the right.

import { useFocusEffect, useRouter } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { type ReactNode, useCallback, useRef } from "react";
import { StyleSheet, View } from "react-native";
import { listenToBackButton, listenToEscape } from "@/device/screen/backButton";
import { useT } from "@/locales/i18n";
import { Button } from "./Button";
import { Chevron } from "./Chevron";
import { LargestText, Text } from "./Text";

interface ScreenHeaderProps {
  /** As it is shown, in the user's language. */
  title: string;
  /** At the right end. */
  children?: ReactNode;
  /** Instead of returning to the screen before; null for a step that is left by the control at the right. */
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
      <LargestText value={17}>
        <View style={styles.end}>{children}</View>
      </LargestText>
    </View>
  );
}

/** Escape leads where the arrow leads, and so does the system's Back where that is no other screen. */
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
  // A screen that was opened by its address has nothing before it.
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
