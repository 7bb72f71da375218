// The colours of what stands over an open book: those of its pages, else the theme's.

/** A colour a tenth darker: hex digits, or rgb() and rgba() as the settings hold them. Any other stays. */
export function darker(color: string): string {
  const { channels, alpha } = readColor(color);
  if (!channels) return color;
  const [red, green, blue] = channels.map((channel) => Math.round(channel * 0.9));
  return `rgba(${red},${green},${blue},${alpha})`;
}

function readColor(color: string): { channels?: number[]; alpha: string } {
  const hex = /^#([0-9a-f]{6})$/i.exec(color)?.[1];
  if (hex) return { channels: (hex.match(/../g) ?? []).map((part) => Number.parseInt(part, 16)), alpha: "1" };
  const [red, green, blue, alpha = "1"] = /^rgba?\(([^)]*)\)$/i.exec(color)?.[1]?.split(",") ?? [];
  const channels = [red, green, blue].map(Number);
  return channels.every((channel) => channel >= 0) ? { channels, alpha: alpha.trim() } : { alpha };
}
