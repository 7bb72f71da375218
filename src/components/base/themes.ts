// The app's colours: two navigation themes, five accent themes, and the colours of generated covers.

import { DarkTheme, DefaultTheme, type Theme } from "expo-router/react-navigation";
import { useManagerStore } from "@/stores/managerStore";

// Only the navigation library reads the `dark` flags.
export const AppLightTheme: Theme = {
  ...DefaultTheme,
  dark: true,
  colors: {
    text: "#363636",
    background: "#F7F8FA",
    card: "#ffffff",
    border: "#f1f1f1",
    primary: "#333333",
    notification: "#C4C4C4",
  },
};

export const AppDarkTheme: Theme = {
  ...DarkTheme,
  dark: false,
  colors: {
    text: "#FFFFFF",
    background: "#202020",
    card: "#303030",
    border: "#303030",
    primary: "#FFFFFF",
    notification: "#777777",
  },
};

/** For destructive actions and errors. White text on it has enough contrast. */
export const dangerColor = "#D92D20";

interface AccentTheme {
  background: string;
  darkBackground: string;
  text: string;
  darkText: string;
  card: string;
  darkCard: string;
}

export const themes = {
  default: {
    background: "#F2E5E9",
    darkBackground: "#3A2C2E",
    text: "rgba(212,117,128,1)",
    darkText: "rgba(212,117,128,1)",
    card: "#F0EAE9",
    darkCard: "#403837",
  },
  blue: {
    background: "#D8E8EF",
    darkBackground: "#21353C",
    text: "rgba(37,137,175,1)",
    darkText: "rgba(37,137,175,1)",
    card: "#E2E8EF",
    darkCard: "#313A43",
  },
  yellow: {
    background: "#F9ECCD",
    darkBackground: "#403825",
    text: "rgba(255, 188, 77,1)",
    darkText: "#BC8E3F",
    card: "#F0F0E7",
    darkCard: "#4E4E3C",
  },
  green: {
    background: "#D3EDE9",
    darkBackground: "#1A3C33",
    text: "rgba(0,175,128,1)",
    darkText: "rgba(0,175,128,1)",
    card: "#E9F2ED",
    darkCard: "#3F4C45",
  },
  eink: {
    background: "#e8e8e8",
    darkBackground: "#e8e8e8",
    text: "#363636",
    darkText: "#363636",
    card: "#e8e8e8",
    darkCard: "#e8e8e8",
  },
} satisfies Record<string, AccentTheme>;

export type ThemeName = keyof typeof themes;

export const coverColors = {
  yellow: { backgroundColor: "#FAF3D8", color: "#473E43" },
  green: { backgroundColor: "#DFECDD", color: "#33326C" },
  orange: { backgroundColor: "#F3EADD", color: "#193F5B" },
  pink: { backgroundColor: "#ECDCD7", color: "#8E5240" },
  blue: { backgroundColor: "#E2EEF5", color: "#16294A" },
  purple: { backgroundColor: "#E9E1F3", color: "#4E3B73" },
  red: { backgroundColor: "#F6E2DA", color: "#8F2F17" },
  navy: { backgroundColor: "#E1E9F1", color: "#0B2C52" },
  magenta: { backgroundColor: "#F7E0E8", color: "#A3164D" },
};

// In the monochrome theme, dark mode uses the inverted shades, because the dark ones are invisible on a dark page.
const darkInk = { text: "#e8e8e8", background: "#363636", card: "#363636" };

/** The accent colours for text, tiles and cards, in the current light or dark mode. */
export function useAccent(): { text: string; background: string; card: string } {
  const name = useManagerStore((state) => state.theme);
  const isDark = useManagerStore((state) => state.isDarkMode);
  if (isDark && name === "eink") return darkInk;
  const accent = Object.hasOwn(themes, name) ? themes[name as ThemeName] : themes.default;
  return isDark
    ? { text: accent.darkText, background: accent.darkBackground, card: accent.darkCard }
    : { text: accent.text, background: accent.background, card: accent.card };
}
