// Colour arithmetic for the pages and the controls over them.

import { ConfigService, type ConfigStore } from "@/kit/settings/configService";
import { pageColor } from "@/kit/settings/pageColor";
import { isOn, setting } from "@/kit/settings/setting";
import { getContrastRatio, readColor, textColorsOn } from "@/kit/util/colors";

// Written exactly like the stored colours, because these are compared as strings.
export const white = "rgba(255,255,255,1)";
export const black = "rgba(0,0,0,1)";
export const night = "rgba(44,47,49,1)";

/** Darkens a colour in hex, rgb() or rgba() notation. Any other colour is returned as it is. */
export function darker(color: string, by = 0.1): string {
  const { channels, alpha } = readColor(color);
  if (!channels) return color;
  const [red, green, blue] = channels.map((channel) => Math.round(channel * (1 - by)));
  return `rgba(${red},${green},${blue},${alpha})`;
}

export function withOpacity(color: string, opacity: number): string {
  const { channels } = readColor(color);
  return channels ? `rgba(${channels.join()},${opacity})` : color;
}

export function hexOf(color: string): string {
  const digits = readColor(color).channels?.map((channel) =>
    Math.round(channel).toString(16).padStart(2, "0"),
  );
  return digits ? `#${digits.join("").toUpperCase()}` : color;
}

export const isDarkColor = (color: string) => textColorsOn(hexOf(color)).textColor === "#FFFFFF";

/** Whether the page's background is dark. Without a background colour of its own the page follows the app's theme. */
export function isDarkPage(settings: ConfigStore = ConfigService): boolean {
  const color = pageColor(settings);
  if (color) return isDarkColor(color);
  const skin = setting("appSkin", settings);
  return skin === "night" || (skin === "system" && isOn("isOSNight", settings));
}

export const isReadable = (textColor: string, background: string) =>
  getContrastRatio(hexOf(textColor), hexOf(background)) > 2;

/**
 * The chosen text colour, or "" if it cannot be read on this background: a page without a colour of its own changes its
 * background with the app's theme.
 */
export const readableTextColor = (background: string, textColor: string) =>
  textColor && isReadable(textColor, background) ? textColor : "";
