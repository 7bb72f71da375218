// The entries of the settings tab, and the links on the "About" page.

import type FontAwesome from "@expo/vector-icons/FontAwesome";
import type { ComponentProps } from "react";
import type { TextKey } from "@/locales/textKey";
import type { ThemeName } from "../base/themes";

/** An icon from Font Awesome, except for "albums", which is from Ionicons. */
type Icon = ComponentProps<typeof FontAwesome>["name"] | "albums";

export interface SettingEntry {
  icon: Icon;
  title: TextKey;
  /** The accent theme for the icon's colour. */
  theme: ThemeName;
  size: number;
  /** The screen's path; "" for entries with an action of their own. */
  href: string;
}

/**
 * Leaving out `href` stores "", which marks an entry that depends on `actions` in entryActions.ts.
 * The two have to be changed together.
 */
const entry = (icon: Icon, title: TextKey, theme: ThemeName, size: number, href = ""): SettingEntry => ({
  icon,
  title,
  theme,
  size,
  href,
});

/**
 * `satisfies` checks every value against `SettingEntry` but keeps the exact keys. An annotation as
 * `Record<string, SettingEntry>` would widen them to `string`, and `SettingId` would then accept
 * any text.
 */
export const SettingOptionConfig = {
  "member-login": entry("user", "Member login", "blue", 22, "/login"),
  "general-setting": entry("albums", "General settings", "blue", 21, "/setting/general"),
  "sync-option": entry("cloud", "Sync options", "blue", 19, "/setting/sync-option"),
  "reading-option": entry("bookmark", "Reading options", "green", 20, "/setting/reading-option"),
  "reading-stats": entry("pie-chart", "Reading stats", "green", 20, "/setting/reading-stats"),
  "thirdparty-service": entry("bell", "Thirdparty service", "blue", 19, "/setting/thirdparty-service"),
  "ai-service": entry("asterisk", "AI service", "blue", 20, "/setting/ai-service"),
  "api-service": entry("magnet", "API service", "blue", 18, "/setting/api-service"),
  appearance: entry("coffee", "Appearance", "green", 20, "/setting/appearance"),
  "data-management": entry("database", "Data management", "green", 20, "/setting/data-management"),
  feedback: entry("send", "Feedback", "yellow", 20),
  "upgrade-signature": entry("map", "Upgrade App signature", "yellow", 19),
  email: entry("envelope", "Send email", "yellow", 20),
  support: entry("envelope-open", "Support", "yellow", 20),
  about: entry("th-large", "About us", "yellow", 20, "/setting/about"),
} satisfies Record<string, SettingEntry>;

/**
 * Derived from the table, so that an id renamed or removed there fails the type check wherever
 * `settingGroups` or `actions` still uses the old one.
 */
export type SettingId = keyof typeof SettingOptionConfig;

/** The entries in groups, from top to bottom. */
export function settingGroups(isAuthed: boolean, distributionChannel: string): SettingId[][] {
  // Any channel other than these two counts as needing the signature, including an empty or
  // unknown name.
  const needsSignature = distributionChannel !== "android-signed" && distributionChannel !== "play-store";
  // A condition that does not hold leaves `false` in the place of its id. For a signed-in user on
  // "play-store" the last group becomes feedback, email, about; for a signed-out user on another
  // channel it is upgrade-signature, email, support, about. Feedback and support thus never appear
  // together.
  const groups: (SettingId | false)[][] = [
    [
      !isAuthed && "member-login",
      "general-setting",
      "sync-option",
      "thirdparty-service",
      "api-service",
      "ai-service",
    ],
    ["reading-option", "appearance", "data-management", "reading-stats"],
    [needsSignature && "upgrade-signature", isAuthed && "feedback", "email", !isAuthed && "support", "about"],
  ];
  // Comparing with `false` removes the gaps and lets the type narrow to `SettingId`. No group can
  // end up empty, since each has entries without a condition.
  return groups.map((group) => group.filter((id) => id !== false));
}

/** `link` is appended to the website's URL and language. */
export const aboutConfig = [
  { label: "Terms of Service", key: "user-agreement", link: "/term" },
  { label: "Privacy Policy", key: "privacy-policy", link: "/privacy" },
  { label: "Credits", key: "special-thanks", link: "/credits" },
  { label: "Official Website", key: "website", link: "/" },
  { label: "Check for updates", key: "check-update", link: "/" },
  { label: "Changelog", key: "update-log", link: "/changelog?platform=mobile&referer=app" },
  { label: "Get device info", key: "device-info", link: "/" },
  { label: "Get error log", key: "error-log", link: "/" },
] as const;
