// Colour contrast and blending. A colour is six hex digits, with or without "#".

function channels(color: string): [red: number, green: number, blue: number] {
  const value = Number.parseInt(color.replace("#", ""), 16) || 0;
  return [(value >> 16) & 255, (value >> 8) & 255, value & 255];
}

function linear(channel: number): number {
  const share = channel / 255;
  return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
}

function luminance(color: string): number {
  const [red, green, blue] = channels(color);
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue);
}

/** The WCAG contrast ratio: from 1 for equal colours to 21 for black and white. */
export function getContrastRatio(first: string, second: string): number {
  const [darker = 0, lighter = 0] = [luminance(first), luminance(second)].sort((a, b) => a - b);
  return (lighter + 0.05) / (darker + 0.05);
}

/**
 * Text colours for a background, each black or white: the conventional choice, and the one with the higher contrast.
 */
export function textColorsOn(background: string): { textColor: string; accessibleTextColor: string } {
  const [red, green, blue] = channels(background);
  const brightness = (299 * red + 587 * green + 114 * blue) / 1000;
  const white = getContrastRatio(background, "#FFFFFF");
  const black = getContrastRatio(background, "#000000");
  return {
    textColor: brightness > 128 ? "#000000" : "#FFFFFF",
    accessibleTextColor: white > black ? "#FFFFFF" : "#000000",
  };
}

/**
 * Parses hex colours, rgb() and rgba(), the forms used in the settings. `channels` is missing if the colour is invalid.
 */
export function readColor(color: string): { channels?: number[]; alpha: string } {
  const hex = /^#([0-9a-f]{6})$/i.exec(color)?.[1];
  if (hex) return { channels: (hex.match(/../g) ?? []).map((part) => Number.parseInt(part, 16)), alpha: "1" };
  const [red, green, blue, alpha = "1"] = /^rgba?\(([^)]*)\)$/i.exec(color)?.[1]?.split(",") ?? [];
  const channels = [red, green, blue].map(Number);
  return channels.every((channel) => channel >= 0) ? { channels, alpha: alpha.trim() } : { alpha };
}

/** The colour that results from drawing a (translucent) colour over an opaque background. */
export function blendWithBackground(color: string, background: string): string {
  const below = channels(background);
  const { channels: above = below, alpha } = readColor(color);
  const share = Number(alpha);
  const mixed = below.map((channel, at) => Math.round((above[at] ?? 0) * share + channel * (1 - share)));
  return `#${mixed.map((channel) => channel.toString(16).padStart(2, "0")).join("")}`.toUpperCase();
}
