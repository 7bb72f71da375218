// A theme provider with the colours of the open book's pages, for the controls over them.

import { ThemeProvider } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { type ReactNode, useMemo } from "react";
import { AppDarkTheme, AppLightTheme } from "@/components/base/themes";
import { useReaderStore } from "@/stores/readerStore";
import { darker, faded, inkOn, isDarkColor } from "./readerColors";

/** The text colour on a page with a background colour of its own. */
export const textColorOn = (page: string, ink: string) =>
  inkOn(page, ink) || String((isDarkColor(page) ? AppDarkTheme : AppLightTheme).colors.text);

export function ReaderTheme({ children }: { children: ReactNode }) {
  const app = useTheme();
  const ink = useReaderStore((state) => state.textColor);
  const page = useReaderStore((state) => state.backgroundColor);
  const theme = useMemo(() => {
    if (!page) {
      const text = inkOn(String(app.colors.card), ink) || app.colors.text;
      return { ...app, colors: { ...app.colors, text } };
    }
    const isDark = isDarkColor(page);
    const text = textColorOn(page, ink);
    const colors = {
      text,
      primary: text,
      card: page,
      background: darker(page, isDark ? 0.25 : 0.05),
      border: faded(text, 0.1),
      // On a dark page a darker colour would be invisible.
      notification: isDark ? faded(text, 0.3) : darker(page),
    };
    return { ...app, colors };
  }, [app, ink, page]);
  return <ThemeProvider value={theme}>{children}</ThemeProvider>;
}
