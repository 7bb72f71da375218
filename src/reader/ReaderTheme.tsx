// A theme provider with the colours of the open book's pages, for the controls over them.

import { ThemeProvider } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { type ReactNode, useMemo } from "react";
import { AppDarkTheme, AppLightTheme } from "@/components/base/themes";
import { useReaderStore } from "@/stores/readerStore";
import { darker, isDarkColor, readableTextColor, withOpacity } from "./readerColors";

/** The user's text colour or, if it cannot be read on this background, that of the light or dark theme. */
export const textColorOn = (background: string, textColor: string) =>
  readableTextColor(background, textColor) ||
  String((isDarkColor(background) ? AppDarkTheme : AppLightTheme).colors.text);

export function ReaderTheme({ children }: { children: ReactNode }) {
  const app = useTheme();
  const textColor = useReaderStore((state) => state.textColor);
  const background = useReaderStore((state) => state.backgroundColor);
  const theme = useMemo(() => {
    if (!background) {
      const text = readableTextColor(String(app.colors.card), textColor) || app.colors.text;
      return { ...app, colors: { ...app.colors, text } };
    }
    const isDark = isDarkColor(background);
    const text = textColorOn(background, textColor);
    const colors = {
      text,
      primary: text,
      card: background,
      background: darker(background, isDark ? 0.25 : 0.05),
      border: withOpacity(text, 0.1),
      // On a dark background a darker colour would be invisible.
      notification: isDark ? withOpacity(text, 0.3) : darker(background),
    };
    return { ...app, colors };
  }, [app, textColor, background]);
  return <ThemeProvider value={theme}>{children}</ThemeProvider>;
}
