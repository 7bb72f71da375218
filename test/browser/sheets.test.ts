// Tests the app-wide sheets: they return a result, close one at a time, and restore the history and the focus.

import type { Page } from "playwright-core";
import { afterEach, expect, it } from "vitest";
import { makeBookFolder } from "../bookFolder";
import { type OpenedApp, openApp } from "./app";

/**
 * Operates sheets by keyboard, mouse, touch and history, and measures where they stand during and
 * after their animations. Each test stores its app in `app`, because the hook closes what it finds
 * there. `sheet` finds a dialog by its title, while `row` looks for a button in whichever dialog
 * is open. Many steps depend on time: a trial click waits until its target stands still without
 * pressing it, and values that may still change are polled.
 */
let app: OpenedApp;
afterEach(() => app.close());

const sheet = (page: Page, name: string) => page.getByRole("dialog", { name });
const row = (page: Page, name: string) => page.getByRole("dialog").getByRole("button", { name, exact: true });
/**
 * `||` also passes over an empty label, so a control is known by its label if it has one, and
 * otherwise by its text.
 */
const focused = (page: Page) =>
  page.evaluate(() => document.activeElement?.ariaLabel || document.activeElement?.textContent);
const pathOf = (page: Page) => new URL(page.url()).pathname;

it("chooses from a list by keyboard, and restores the focus", async () => {
  app = await openApp();
  const { page } = app;
  await page.getByRole("button", { name: "More" }).press("Enter");
  await row(page, "Book sorting").press("Enter");
  await sheet(page, "Book sorting").waitFor();

  await page.keyboard.press("ArrowDown");
  const first = await focused(page);
  await page.keyboard.press("Tab");
  const second = await focused(page);
  expect(second).not.toBe(first);
  // The focus wraps around and stays inside the sheet.
  await page.keyboard.press("Shift+Tab");
  // The first step back returns to the first stop, and this one goes beyond it. Two steps forward
  // must then end on the second stop again.
  await page.keyboard.press("Shift+Tab");
  expect(await sheet(page, "Book sorting").locator(":focus").count()).toBe(1);
  await page.keyboard.press("Tab");
  await page.keyboard.press("Tab");
  expect(await focused(page)).toBe(second);
  await page.keyboard.press("Enter");
  await sheet(page, "Book sorting").waitFor({ state: "detached" });
  // The list was opened from a row of another sheet, so the focus has to return past that sheet to
  // the button where it all began.
  expect(await focused(page)).toBe("More");

  await page.getByRole("button", { name: "More" }).click();
  await row(page, "Book sorting").click();
  // Opening the list again shows which row counts as chosen. Its label can be compared with
  // `second`, since `focused` prefers the label to the text.
  const current = sheet(page, "Book sorting").locator("[aria-current=true]");
  expect(await current.getAttribute("aria-label")).toBe(second);
  expect(app.errors).toEqual([]);
});

it("opens a screen from a sheet and goes back without ignoring a press", async () => {
  app = await openApp();
  const { page } = app;
  // A key, the browser's back and a press above the sheet must all close the sheet and leave the
  // screen as it is. Each round opens the sheet anew, so a way of closing that left something
  // behind would disturb the next round.
  for (const leave of [
    () => page.keyboard.press("Escape"),
    () => page.goBack(),
    () => page.mouse.click(200, 60),
  ]) {
    await page.getByRole("button", { name: "Add", exact: true }).click();
    // Waits until the animation has ended.
    await row(page, "From OPDS").click({ trial: true });
    await leave();
    await sheet(page, "Select book source").waitFor({ state: "detached" });
    expect(pathOf(page)).toBe("/");
  }
  await page.getByRole("button", { name: "Add", exact: true }).click();
  await row(page, "From OPDS").click();
  await page.waitForURL("**/opds-list");
  await page.goBack();
  await page.waitForURL((url) => url.pathname === "/");
  // The history has one entry for each screen, and none for the sheets.
  await page.goForward();
  await page.waitForURL("**/opds-list");
});

it("closes a sheet if a row was chosen during its opening animation", async () => {
  app = await openApp();
  const { page } = app;
  await page.getByRole("button", { name: "More" }).click();
  await row(page, "Book view").click();
  // An ordinary click would wait until the row stands still. This function runs inside the page
  // repeatedly until it returns something truthy, so the click comes as soon as a second row
  // exists, even if the sheet is still moving. Before that it clicks nothing and returns
  // undefined, which leads to another try.
  const chosen = await page.waitForFunction(() => {
    const rows = document.querySelectorAll<HTMLElement>(
      "[role=dialog][aria-label='Book view'] [aria-current]",
    );
    rows[1]?.click();
    return rows[1]?.textContent;
  });
  expect(await chosen.jsonValue()).toBeTruthy();
  await sheet(page, "Book view").waitFor({ state: "detached" });
  // This press fails if a remainder of the sheet still covers the tabs, and the wait for the URL
  // fails if the late closing takes the history back again.
  await page.getByRole("tab", { name: "Shelf" }).click();
  await page.waitForURL("**/shelf");
});

it("opens at the bottom of the window although a row got the focus during the animation", async () => {
  app = await openApp();
  const { page } = app;
  await page.getByRole("button", { name: "More" }).click();
  // Browsers scroll a focused element into view, which could move the sheet.
  await page.evaluate(() => {
    // Whenever an inline style changes, the last row loses the focus and gets it back. The blur
    // has to come first, because focusing an element that already has the focus does nothing and
    // would not scroll.
    const watcher = new MutationObserver(() => {
      const rows = [...document.querySelectorAll<HTMLElement>("[aria-label='Book sorting'] [aria-current]")];
      rows.at(-1)?.blur();
      rows.at(-1)?.focus();
    });
    // Giving an `attributeFilter` is enough to observe attributes, and `subtree` extends this to
    // elements that are added later, such as the sheet.
    watcher.observe(document.body, { subtree: true, attributeFilter: ["style"] });
  });
  await row(page, "Book sorting").click();
  // Negative while the sheet reaches below the window, positive if it floats above the edge: in a
  // window 800 high, a lower edge at 830 gives -30, and one at 790 gives 10.
  const gapBelow = () =>
    sheet(page, "Book sorting").evaluate((frame) => innerHeight - frame.getBoundingClientRect().bottom);
  await expect.poll(gapBelow).toBeGreaterThanOrEqual(0);
  // Waits for the end of the animation, because a sheet that moves too high passes the correct position.
  await page.waitForTimeout(1_000);
  // Less than one pixel leaves room for a fractional position, but not for a sheet that was
  // scrolled upwards.
  expect(await gapBelow()).toBeLessThan(1);
});

it("keeps a form open until it is complete, and then submits it", async () => {
  app = await openApp({ viewport: { width: 1280, height: 800 } });
  const { page } = app;
  await page.getByRole("tab", { name: "Shelf" }).click();
  await page.getByRole("button", { name: "More" }).click();
  await row(page, "Create shelf").click();
  const form = sheet(page, "Create shelf");
  // The field is still empty, so the form has to show the alert and stay open. The steps below go
  // on with the same sheet.
  await form.getByRole("button", { name: "Confirm" }).click();
  await page.getByRole("alert").filter({ hasText: "Shelf name cannot be empty" }).waitFor();
  // A press outside the sheet does not discard the entered text.
  await form.getByRole("textbox").fill(" Travel ");
  await page.mouse.click(640, 60);
  await form.getByRole("textbox").press("Enter");
  await form.waitFor({ state: "detached" });
  await page.getByRole("button", { name: "More" }).click();
  await row(page, "Rename shelf").click();
  // Two things are checked at once: the spaces around the name were dropped, and the new shelf is
  // the one that is now selected, since renaming offers its name.
  expect(await sheet(page, "Rename shelf").getByRole("textbox").inputValue()).toBe("Travel");
  // Going to a URL loads the app afresh, so the shelf shown there comes from what was saved and
  // not from the memory of the page.
  await page.goto(`${app.host.origin}/sort-shelf`);
  await page.getByText("Travel").waitFor();
  expect(app.errors).toEqual([]);
});

it("scrolls and drags by touch", async () => {
  app = await openApp({ hasTouch: true, viewport: { width: 400, height: 560 } });
  const { page } = app;
  // Playwright's own touchscreen offers a tap but no swipe, so the single touch events are sent
  // through the browser's DevTools protocol.
  const touches = await page.context().newCDPSession(page);
  const swipe = async (from: number, to: number) => {
    const touch = (type: "touchStart" | "touchMove", y: number) =>
      touches.send("Input.dispatchTouchEvent", { type, touchPoints: [{ x: 200, y }] });
    await touch("touchStart", from);
    // A swipe from 500 to 350 is sent as ten moves of 15 pixels: 485, 470 and so on down to 350.
    // The last step lands exactly on `to`.
    for (let step = 1; step <= 10; step++) await touch("touchMove", from + ((to - from) * step) / 10);
    await touches.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  };
  await page.getByRole("button", { name: "More" }).tap();
  await row(page, "Book sorting").tap();
  const heading = page.getByText("Book sorting", { exact: true }).last();
  // The trial tap waits for the end of the opening animation. Positions measured earlier would
  // belong to a moving sheet and spoil the comparisons below.
  await heading.tap({ trial: true });
  const box = await heading.boundingBox();
  const top = box?.y ?? 0;
  const firstRow = sheet(page, "Book sorting").locator("[aria-current]").first();
  const before = (await firstRow.boundingBox())?.y ?? 0;
  // A swipe that starts on the rows scrolls them under the heading, which must keep its place. Of
  // the finger's 150 pixels, a shift of more than 50 is enough.
  await swipe(500, 350);
  await expect.poll(async () => (await firstRow.boundingBox())?.y).toBeLessThan(before - 50);
  expect((await heading.boundingBox())?.y).toBe(top);
  // The same gesture downwards, begun on the heading, moves the sheet itself and closes it.
  await swipe(top + 5, 550);
  await sheet(page, "Book sorting").waitFor({ state: "detached" });
});

it("opens and closes a sheet without animation in e-ink mode", async () => {
  app = await openApp();
  const { page, host } = app;
  await page.goto(`${host.origin}/setting/general`);
  await page.getByRole("switch", { name: "Enable E-Ink mode" }).click();
  for (const leave of [() => page.keyboard.press("Escape"), () => row(page, "English").click()]) {
    // Looks at the dialog in each frame and collects the different places it was seen in. The
    // handle keeps the set alive in the page, so that it can be read after the sheet has closed.
    // Each round gets its own set, which a watcher of an earlier round does not touch.
    const seen = await page.evaluateHandle(() => {
      const places = new Set<string>();
      const look = () => {
        const box = document.querySelector("[role=dialog]")?.getBoundingClientRect();
        // A dialog that lies wholly below the window is not counted. Joining top and height means
        // that a slide as well as a change of size adds a second entry, so exactly one entry
        // proves that nothing was animated.
        if (box && box.top < innerHeight) places.add(`${box.top} ${Math.round(box.height)}`);
        requestAnimationFrame(look);
      };
      look();
      return places;
    });
    await page.getByRole("button", { name: /^Language/ }).click();
    await row(page, "English").click({ trial: true });
    await leave();
    await page.getByRole("dialog").waitFor({ state: "detached" });
    expect(await seen.evaluate((places) => [...places])).toHaveLength(1);
  }
});

const rectOf = (page: Page, name: string) =>
  page.getByRole("dialog").getByRole("button", { name, exact: true }).boundingBox();

// Each case names the text field, the screen, and the buttons that lead from there to the form
// with the field.
it.each([
  ["Please enter book name", "/", ["Edit book"]],
  ["Model name", "/setting/ai-service", ["Add new model", /^OpenAI/]],
  ["AI translation prompt", "/setting/ai-service", ["Edit prompt: AI translation prompt"]],
  ["OPDS Catalog URL", "/opds-list", [/^Add/]],
])("takes what is typed quickly into the middle of a text: %s", async (name, path, steps) => {
  app = await openApp({}, await makeBookFolder(new Uint8Array()));
  const { page, host } = app;
  await page.goto(`${host.origin}${path}`);
  // On the home screen the first button appears after a right click on the book. The other screens
  // show theirs directly.
  if (path === "/") {
    await page
      .getByRole("button", { name: /^A small book/ })
      .last()
      .click({ button: "right" });
  }
  for (const step of steps) await page.getByRole("button", { name: step }).last().click();
  const field = page.getByRole("dialog").getByLabel(name).last();
  await field.fill("Herman Melville");
  await field.press("Home");
  // Keys follow each other without a pause. If the field wrote its value back late, the caret
  // would jump to the end: after the "M", the rest would be appended, giving "MHerman Melviller
  // and Mrs ".
  await page.keyboard.type("Mr and Mrs ");
  expect(await field.inputValue()).toBe("Mr and Mrs Herman Melville");
});

it("leaves the focus in the field that was chosen during a form's opening animation", async () => {
  app = await openApp();
  const { page, host } = app;
  await page.goto(`${host.origin}/setting/thirdparty-service`);
  await page.getByRole("switch", { name: /KOReader/ }).click();
  const username = page.getByPlaceholder("username");
  // Sets the focus without waiting for the sheet to stand still, unlike a click.
  await username.focus();
  await page.getByRole("button", { name: "Confirm" }).click({ trial: true });
  // The trial click has waited for the animation. The additional half second also catches a form
  // that moves the focus to its first field late.
  await page.waitForTimeout(500);
  expect(await username.evaluate((field) => field === document.activeElement)).toBe(true);
});

it("keeps a form's field and buttons visible while the keyboard covers half of the window", async () => {
  app = await openApp();
  const { page } = app;
  await page.getByRole("tab", { name: "Shelf" }).click();
  await page.getByRole("button", { name: "More" }).click();
  await row(page, "Create shelf").click();
  const field = sheet(page, "Create shelf").getByRole("textbox");
  // The field has the focus.
  await expect.poll(() => field.evaluate((input) => input === document.activeElement)).toBe(true);
  // The window shrinks, grows back and shrinks further, so the form has to follow a keyboard that
  // opens, closes and opens again.
  for (const height of [470, 800, 360]) {
    await page.setViewportSize({ width: 400, height });
    for (const part of [() => rectOf(page, "Confirm"), () => field.boundingBox()]) {
      // A part without a box counts as -1 here and as infinity below, so that neither poll can
      // pass until the part is really laid out.
      await expect.poll(async () => Math.round((await part())?.y ?? -1)).toBeGreaterThanOrEqual(0);
      await expect
        .poll(async () => {
          const box = await part();
          return box ? box.y + box.height : Number.POSITIVE_INFINITY;
        })
        .toBeLessThanOrEqual(height);
    }
  }
});

it.each([
  [400, 800],
  [1440, 900],
])("shows toasts where they cover no controls, at %i × %i", async (width, height) => {
  app = await openApp({ viewport: { width, height } });
  const { page, host } = app;
  await page.goto(`${host.origin}/custom-touch`);
  const control = page.getByRole("button", { name: "Layout 1" });
  await control.click();
  const message = page.getByRole("status").filter({ hasText: "Modification successful" });
  // While the toast still moves, its box says nothing about what it will cover in the end.
  await (await message.elementHandle())?.waitForElementState("stable");
  // In one step, since the toast is gone after three seconds.
  const { covered, isInTheWay } = await message.evaluate((shown) => {
    const told = shown.getBoundingClientRect();
    const covered = [...document.querySelectorAll("button,[role=button]")].filter((button) => {
      const box = button.getBoundingClientRect();
      // Two boxes are apart if one ends before the other begins in either direction. Touching
      // edges count as apart: a button whose top is 150 does not collide with a toast whose bottom
      // is 150.
      const isApart =
        box.left >= told.right || box.right <= told.left || box.top >= told.bottom || box.bottom <= told.top;
      return box.width > 0 && !isApart;
    });
    // Yields the topmost element that takes pointer events at this point. It lies outside the
    // toast if presses pass through the toast to what is behind it.
    const middle = document.elementFromPoint(told.x + told.width / 2, told.y + told.height / 2);
    return {
      covered: covered.map((button) => button.getAttribute("aria-label") ?? button.textContent),
      isInTheWay: shown.contains(middle),
    };
  });
  expect(covered).toEqual([]);
  expect(isInTheWay).toBe(false);
});

it("reaches the edge of a screen with rounded corners and system bars, with its content above them", async () => {
  app = await openApp();
  const { page } = app;
  const insets = { top: 47, topMax: 47, bottom: 34, bottomMax: 34 };
  const session = await page.context().newCDPSession(page);
  await session.send("Emulation.setSafeAreaInsetsOverride", { insets });
  // Loads the app again with the insets already in force.
  await page.reload();
  await page.getByRole("button", { name: "Add", exact: true }).click();
  await row(page, "From OPDS").click({ trial: true });
  const lowerEdge = async (name: string) => {
    const box = await page.getByRole("dialog").getByRole("button", { name }).last().boundingBox();
    return (box?.y ?? 0) + (box?.height ?? 0);
  };
  const dialog = await sheet(page, "Select book source").boundingBox();
  expect((dialog?.y ?? 0) + (dialog?.height ?? 0)).toBeGreaterThan(799);
  // The window is 800 high. The sheet itself has to reach its lower edge to within a pixel, while
  // the last row must end at 766 or higher, clear of the 34 pixels of the system bar.
  expect(await lowerEdge("Scan local books")).toBeLessThanOrEqual(800 - 34);
});
