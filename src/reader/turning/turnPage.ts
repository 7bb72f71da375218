// One page on or back, asked for by a tap or by a key.

import { isOn } from "@/kit/settings/setting";
import { WebViewUtil } from "../bridge/webViewUtil";
import type { ReadingSession } from "../session/readingSession";

export function turnPage({ reading, webView }: ReadingSession, step: 1 | -1, by: "tap" | "key"): void {
  const isForward = step > 0;
  if (reading.mode === "scroll") {
    // Who scrolls with a finger easily touches the page without wanting to turn it.
    if (by === "tap" && !isOn("isTapToTurn")) return;
  } else if (reading.animation === "sliding" && by === "key") {
    WebViewUtil.slideToPage(webView, isForward ? "right" : "left");
    return;
  }
  if (isForward) WebViewUtil.nextPage(webView);
  else WebViewUtil.prevPage(webView);
}
