// What a person sees of an open book: its first word, and that a page has turned.

import type { Page } from "playwright-core";
import { expect } from "vitest";

const engineOf = (page: Page) => page.frames().find((frame) => frame.url().includes("/nodep.html"));

/** How something on the page is drawn. */
export async function styleOf(page: Page, selector: string, properties: string[]) {
  return engineOf(page)?.evaluate(
    (wanted) => {
      const frames = [...document.querySelectorAll("iframe")];
      const text = frames.find((frame) => frame.style.visibility === "visible")?.contentDocument;
      const found = text?.querySelector(wanted.selector);
      const style = found && getComputedStyle(found);
      return wanted.properties.map((name) => style?.getPropertyValue(name));
    },
    { selector, properties },
  );
}

/** The word at the page's upper left corner. */
export async function firstWord(page: Page): Promise<string | undefined> {
  return engineOf(page)?.evaluate(() => {
    const frames = [...document.querySelectorAll("iframe")];
    const text = frames.find((frame) => frame.style.visibility === "visible")?.contentDocument;
    const start = text?.caretRangeFromPoint(3, 12);
    return start?.startContainer.textContent?.slice(start.startOffset).match(/\S+/)?.[0];
  });
}

/** Waits until the page begins with another word than before. */
export async function turned(page: Page, before?: string): Promise<string> {
  await expect.poll(() => firstWord(page).catch(() => before), { timeout: 50_000 }).not.toBe(before);
  // A turn slides for a moment.
  await page.waitForTimeout(400);
  return (await firstWord(page)) ?? "";
}
