// Lets lines and rows run from the right where the language does.

import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";

interface LanguageFrameProps {
  tag: string;
  isFromRight: boolean;
  children: ReactNode;
}

export function LanguageFrame({ isFromRight, children }: LanguageFrameProps) {
  return <View style={[styles.frame, { direction: isFromRight ? "rtl" : "ltr" }]}>{children}</View>;
}

const styles = StyleSheet.create({ frame: { flex: 1 } });
