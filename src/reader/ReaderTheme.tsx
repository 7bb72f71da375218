// Gives the controls inside it the colours of the open book's pages, by making these their theme.

import { ThemeProvider } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { type ReactNode, useMemo } from "react";
import { AppDarkTheme, AppLightTheme } from "@/components/base/themes";
import { useReaderStore } from "@/stores/readerStore";
import { darker, faded, isDarkColor } from "./readerColors";

export function ReaderTheme({ children }: { children: ReactNode }) {
  const app = useTheme();
  const ink = useReaderStore((state) => state.textColor);
  const page = useReaderStore((state) => state.backgroundColor);
  const theme = useMemo(() => {
    if (!page) return { ...app, colors: { ...app.colors, text: ink || app.colors.text } };
    const isDark = isDarkColor(page);
    const text = ink || String((isDark ? AppDarkTheme : AppLightTheme).colors.text);
    const colors = {
      text,
      primary: text,
      card: page,
      background: darker(page, isDark ? 0.25 : 0.05),
      border: faded(text, 0.1),
      // What is darker than a dark page cannot be seen.
      notification: isDark ? faded(text, 0.3) : darker(page),
    };
    return { ...app, colors };
  }, [app, ink, page]);
  return <ThemeProvider value={theme}>{children}</ThemeProvider>;
}
