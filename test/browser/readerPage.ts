// Reads the visible state of an open book: its first word, its highlights, its fonts.

import type { Page } from "playwright-core";
import { expect } from "vitest";

/** The frame of the visible book; neither the preloaded page nor the static image of the page. */
async function engineOf(page: Page) {
  const frames = await page.locator("#root iframe[src*='dep.html']:not([src$='#still'])").elementHandles();
  return frames.at(-1)?.contentFrame();
}

/** The computed style of an element on the page. */
export async function styleOf(page: Page, selector: string, properties: string[]) {
  return (await engineOf(page))?.evaluate(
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

/** The word in the upper left corner of the page. */
export async function firstWord(page: Page): Promise<string | undefined> {
  return (await engineOf(page))?.evaluate(() => {
    const frames = [...document.querySelectorAll("iframe")];
    const text = frames.find((frame) => frame.style.visibility === "visible")?.contentDocument;
    const start = text?.caretRangeFromPoint(3, 12);
    return start?.startContainer.textContent?.slice(start.startOffset).match(/\S+/)?.[0];
  });
}

/** Waits until the page starts with a different word than before. */
export async function turned(page: Page, before?: string): Promise<string> {
  await expect.poll(() => firstWord(page).catch(() => before), { timeout: 50_000 }).not.toBe(before);
  // Waits for the end of the animation.
  await page.waitForTimeout(400);
  return (await firstWord(page)) ?? "";
}

/** The visible highlighted words; by default those of notes and highlights. */
export async function markedWords(page: Page, kind = ".pavrik-note"): Promise<string[] | undefined> {
  return (await engineOf(page))?.evaluate((selector) => {
    const frames = [...document.querySelectorAll("iframe")];
    const frame = frames.find(({ style }) => style.visibility === "visible");
    return [...(frame?.contentDocument?.querySelectorAll(selector) ?? [])]
      .filter((mark) => {
        const { left, right } = mark.getBoundingClientRect();
        return left >= 0 && right <= (frame?.clientWidth ?? 0);
      })
      .map((mark) => mark.textContent);
  }, kind);
}

/** Selects words on the visible page, like a user with selection handles. */
export async function selectWords(page: Page, words: string): Promise<void> {
  await (await engineOf(page))?.evaluate((wanted) => {
    const frames = [...document.querySelectorAll("iframe")];
    const text = frames.find(({ style }) => style.visibility === "visible")?.contentDocument;
    const nodes = text?.createTreeWalker(text.body, NodeFilter.SHOW_TEXT);
    for (let node = nodes?.nextNode(); node; node = nodes?.nextNode()) {
      const at = node.textContent?.indexOf(wanted) ?? -1;
      if (at < 0) continue;
      const selection = text?.getSelection();
      // Selecting what is selected already would be no change.
      selection?.removeAllRanges();
      return selection?.setBaseAndExtent(node, at, node, at + wanted.length);
    }
  }, words);
}

/** The chapter's text, followed by the translations shown in it. */
export async function shownText(page: Page): Promise<string | undefined> {
  return (await engineOf(page))?.evaluate(() => {
    const frames = [...document.querySelectorAll("iframe")];
    const body = frames.find(({ style }) => style.visibility === "visible")?.contentDocument?.body;
    const hosts = [...(body?.querySelectorAll<HTMLElement>("[data-pavrik-translation]") ?? [])];
    return [body?.textContent, ...hosts.map(({ dataset }) => dataset.pavrikTranslation)].join("\n");
  });
}

/** The font families whose files the visible page has loaded. */
export async function loadedFonts(page: Page): Promise<string[] | undefined> {
  return (await engineOf(page))?.evaluate(() => {
    const frames = [...document.querySelectorAll("iframe")];
    const text = frames.find(({ style }) => style.visibility === "visible")?.contentDocument;
    const loaded = [...(text?.fonts ?? [])].filter(({ status }) => status === "loaded");
    return [...new Set(loaded.map(({ family }) => family))];
  });
}

/** Taps the page to open the menu, and presses one of its buttons. */
export async function chooseFromMenu(page: Page, name: string): Promise<void> {
  const control = page.getByRole("button", { name, exact: true }).last();
  // Repeated, because a reader that is still opening its book ignores taps.
  const bringUp = async () => {
    if (!(await control.isVisible())) await page.mouse.click(200, 10);
    await control.waitFor({ timeout: 5_000 });
    return true;
  };
  await expect.poll(() => bringUp().catch(() => false), { timeout: 50_000 }).toBe(true);
  await control.click();
}
