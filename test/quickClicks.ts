// Sends double and triple clicks. Playwright waits for a reply after each click, so on a busy machine they would arrive
// as single clicks.

import type { Page } from "playwright-core";

export async function quickClicks(page: Page, count: number, x: number, y: number): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const events = Array.from({ length: count }, (_, at) => at + 1).flatMap((clickCount) =>
    (["mousePressed", "mouseReleased"] as const).map((type) => ({ type, clickCount })),
  );
  await Promise.all(
    events.map((event) => session.send("Input.dispatchMouseEvent", { ...event, x, y, button: "left" })),
  );
  await session.detach();
}
