// The screen's brightness, from 0 to 1. A web page cannot dim the display, so a translucent black layer, which ignores
// the pointer, covers the window. The darkest setting is still readable.

const darkest = 0.85;
let brightness = 1;
let shade: HTMLElement | null = null;

export async function getScreenBrightness(): Promise<number> {
  return brightness;
}

export async function setScreenBrightness(value: number): Promise<void> {
  brightness = Math.min(1, Math.max(0, value));
  shade ??= hangShade();
  shade.style.opacity = String((1 - brightness) * darkest);
}

/** `original` is what was shown before the app changed it. */
export const restoreScreenBrightness = (original: number): Promise<void> => setScreenBrightness(original);

function hangShade(): HTMLElement {
  const element = document.createElement("div");
  element.style.cssText = "position:fixed;inset:0;background:black;pointer-events:none;z-index:2147483647";
  element.setAttribute("aria-hidden", "true");
  document.body.append(element);
  return element;
}
