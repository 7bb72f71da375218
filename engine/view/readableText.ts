// Mends text without contrast: light text that the book meant for a dark page, or the user's dark text
// on a box that the book has made dark.

import { isText } from "../text/sectionText";
import type { PageView } from "./pageView";

const mark = "data-pavrik-ink";

export const inkSheet = (strong: string) => `
${strong} body [${mark}=dark]{color:#111 !important}
${strong} body [${mark}=light]{color:#eee !important}`;

type Colour = [red: number, green: number, blue: number];

/**
 * Patterns for style sheets with light text or dark boxes. On a dark page, only
 * `!important` rules can still cause dark text.
 */
const suspects = {
  light:
    /[;{\s](?:color\s*:\s*(?:white|#[c-f]|rgba?\(\s*2)|background(?:-color)?\s*:\s*(?!none|transparent|inherit|white|#f|rgba?\(\s*2))/i,
  dark: /color\s*:[^;}]{0,80}!\s*important/i,
};

export function keepReadable(view: PageView): void {
  const { document } = view;
  for (const element of document.querySelectorAll(`[${mark}]`)) element.removeAttribute(mark);
  const page = view.isDark ? "dark" : "light";
  if (!view.mayHave(suspects[page], '[bgcolor],[style*=background],[style*="color:"]')) return;

  const grounds = new Map<Element, Colour | null>([
    [document.body, view.isDark ? [0, 0, 0] : [255, 255, 255]],
  ]);
  /** The background colour behind an element; null if it is a picture. */
  const groundOf = (element: Element): Colour | null => {
    const known = grounds.get(element);
    if (known !== undefined) return known;
    const { backgroundColor, backgroundImage } = getComputedStyle(element);
    const own = backgroundImage === "none" ? colourOf(backgroundColor) : null;
    const ground =
      own ?? (backgroundImage === "none" && element.parentElement ? groundOf(element.parentElement) : null);
    grounds.set(element, ground);
    return ground;
  };
  const found = [...document.querySelectorAll("body :not(pavrik-mark,svg,svg *)")].flatMap((element) => {
    if (![...element.childNodes].some((node) => isText(node) && node.data.trim())) return [];
    const ground = groundOf(element);
    const ink = ground && colourOf(getComputedStyle(element).color);
    return ink && !differ(ink, ground) ? [{ element, ink: brightness(ground) > 128 ? "dark" : "light" }] : [];
  });
  for (const { element, ink } of found) element.setAttribute(mark, ink);
}

/** Null for a translucent colour. */
function colourOf(value: string): Colour | null {
  const [red = 0, green = 0, blue = 0, alpha = 1] = (value.match(/[\d.]+/g) ?? []).map(Number);
  return alpha < 0.5 ? null : [red, green, blue];
}

const brightness = ([red, green, blue]: Colour) => 0.299 * red + 0.587 * green + 0.114 * blue;

/** Whether text has enough contrast. Dark shades need a larger difference. */
function differ(ink: Colour, ground: Colour): boolean {
  return Math.abs(brightness(ink) - brightness(ground)) > (brightness(ground) > 128 ? 35 : 60);
}
