// What a person sees of an open book: its first word, and that a page has turned.

import type { Page } from "playwright-core";
import { expect } from "vitest";

/** Not the page that is loaded ahead, nor the still picture. */
async function engineOf(page: Page) {
  const frames = await page.locator("#root iframe[src*='dep.html']:not([src$='#still'])").elementHandles();
  return frames.at(-1)?.contentFrame();
}

/** How something on the page is drawn. */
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

/** The word at the page's upper left corner. */
export async function firstWord(page: Page): Promise<string | undefined> {
  return (await engineOf(page))?.evaluate(() => {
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

/** The words of the page on show that are marked: by default, as a note or a highlight. */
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

/** Selects words of the page on show, as a finger's handles do. */
export async function selectWords(page: Page, words: string): Promise<void> {
  await (await engineOf(page))?.evaluate((wanted) => {
    const frames = [...document.querySelectorAll("iframe")];
    const text = frames.find(({ style }) => style.visibility === "visible")?.contentDocument;
    const nodes = text?.createTreeWalker(text.body, NodeFilter.SHOW_TEXT);
    for (let node = nodes?.nextNode(); node; node = nodes?.nextNode()) {
      const at = node.textContent?.indexOf(wanted) ?? -1;
      if (at >= 0) return text?.getSelection()?.setBaseAndExtent(node, at, node, at + wanted.length);
    }
  }, words);
}

/** The chapter's text, and after it the translations that stand in it. */
export async function shownText(page: Page): Promise<string | undefined> {
  return (await engineOf(page))?.evaluate(() => {
    const frames = [...document.querySelectorAll("iframe")];
    const body = frames.find(({ style }) => style.visibility === "visible")?.contentDocument?.body;
    const hosts = [...(body?.querySelectorAll<HTMLElement>("[data-pavrik-translation]") ?? [])];
    return [body?.textContent, ...hosts.map(({ dataset }) => dataset.pavrikTranslation)].join("\n");
  });
}

/** The families whose files the page on show has loaded. */
export async function loadedFonts(page: Page): Promise<string[] | undefined> {
  return (await engineOf(page))?.evaluate(() => {
    const frames = [...document.querySelectorAll("iframe")];
    const text = frames.find(({ style }) => style.visibility === "visible")?.contentDocument;
    const loaded = [...(text?.fonts ?? [])].filter(({ status }) => status === "loaded");
    return [...new Set(loaded.map(({ family }) => family))];
  });
}

/** Taps the open book, and then one of the controls that come up. */
export async function chooseFromMenu(page: Page, name: string): Promise<void> {
  const control = page.getByRole("button", { name, exact: true }).last();
  // A reader that has just come back may still be opening its book, and takes no tap then.
  const bringUp = async () => {
    if (!(await control.isVisible())) await page.mouse.click(200, 10);
    await control.waitFor({ timeout: 5_000 });
    return true;
  };
  await expect.poll(() => bringUp().catch(() => false), { timeout: 50_000 }).toBe(true);
  await control.click();
}
