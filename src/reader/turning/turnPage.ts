// One page on or back, asked for by a tap or by a key.

import { isOn } from "@/kit/settings/setting";
import { WebViewUtil } from "../bridge/webViewUtil";
import type { ReadingSession } from "../session/readingSession";
import type { Step } from "./drawnTurn";

/** An engine that was opened anew meanwhile never answers. */
const patience = 5_000;

export function turnPage(session: ReadingSession, step: Step, by: "tap" | "key"): void {
  const { reading, webView, drawnTurn } = session;
  // Who scrolls with a finger easily touches the page without wanting to turn it.
  if (reading.mode === "scroll" && by === "tap" && !isOn("isTapToTurn")) return;
  const slides = reading.mode !== "scroll" && reading.animation === "sliding" && by === "key";
  session.whenShown(() => {
    if (drawnTurn) drawnTurn.request(step);
    else if (slides) WebViewUtil.slideToPage(webView, step > 0 ? "right" : "left");
    else askForPage(session, step);
  });
}

/** Waits until the engine has turned, and answers whether it came to another page. */
export async function turnBeneath(session: ReadingSession, step: Step): Promise<boolean> {
  const pageOf = ({ page }: ReadingSession) =>
    `${page?.location.chapterDocIndex} ${page?.range?.start} ${page?.number}`;
  const before = pageOf(session);
  askForPage(session, step);
  await new Promise<void>((resolve) => {
    // The engine does one thing after the other: this answer follows all that the turn has to tell.
    session.onEngineIdle = resolve;
    WebViewUtil.getProgress(session.webView);
    setTimeout(resolve, patience);
  });
  return pageOf(session) !== before;
}

function askForPage({ webView }: ReadingSession, step: Step): void {
  if (step > 0) WebViewUtil.nextPage(webView);
  else WebViewUtil.prevPage(webView);
}
