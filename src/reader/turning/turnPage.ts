// Turns one page forwards or back after a tap or a key press.

import { isOn } from "@/kit/settings/setting";
import { WebViewUtil } from "../bridge/webViewUtil";
import type { ReadingSession } from "../session/readingSession";
import type { Step } from "./drawnTurn";

/** If the book is opened anew during the turn, the engine never answers. */
const patience = 5_000;

export function turnPage(session: ReadingSession, step: Step, by: "tap" | "key"): void {
  const { reading, webView, drawnTurn } = session;
  // When scrolling by touch, accidental taps are common.
  if (reading.mode === "scroll" && by === "tap" && !isOn("isTapToTurn")) return;
  const slides = reading.mode !== "scroll" && reading.animation === "sliding" && by === "key";
  session.whenShown(() => {
    if (drawnTurn) drawnTurn.request(step);
    else if (slides) WebViewUtil.slideToPage(webView, step > 0 ? "right" : "left");
    else askForPage(session, step);
  });
}

/**
 * Turns the page beneath the snapshot. Resolves when the engine has finished, with false if the page is still the same.
 */
export async function turnUnderSnapshot(session: ReadingSession, step: Step): Promise<boolean> {
  const pageOf = ({ page }: ReadingSession) =>
    `${page?.location.chapterDocIndex} ${page?.range?.start} ${page?.number}`;
  const before = pageOf(session);
  askForPage(session, step);
  await new Promise<void>((resolve) => {
    // The engine works in order: its reply to `getProgress` comes after all messages of the turn.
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
