/*
 * Runs the bridge's scripts against a fake engine page and checks both directions of traffic.
 * `page.asked` collects the engine calls with the arguments as they arrived, `page.posted` the
 * messages that the scripts send back, and `page.answer` sets what the engine returns. Each test
 * starts with a new page, so neither list carries over.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { EnginePage } from "../../../test/enginePage";
import { WebViewUtil } from "./webViewUtil";

let page: EnginePage;
let view: { current: EnginePage["view"] };

beforeEach(() => {
  page = new EnginePage();
  view = { current: page.view };
});
/**
 * The scripts are async functions whose replies come in microtasks. A timer callback runs after
 * those, so awaiting this is enough to see them.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

it("hands any text over unchanged, once", () => {
  // Quotes, a backslash, line breaks, U+2028 and `${1}` would each end or change a string that was
  // pasted raw into a script.
  const text = `'"\`\\ \n\r\t\f\u2028 \${1} </script> ü 漢 */`;
  WebViewUtil.doSearch(view, text);
  WebViewUtil.goToChapter(view, 3, text, text);
  WebViewUtil.goToPosition(view, { text });
  const note = { key: "1", chapterIndex: 0, text, range: text, notes: "", color: text };
  WebViewUtil.renderHighlighters(view, [note]);
  expect(page.asked).toEqual([
    ["doSearch", text],
    ["goToChapter", 3, text, text],
    ["goToPosition", JSON.stringify({ text })],
    ["renderHighlighters", [note], expect.any(Function)],
  ]);
});

it("posts the result of an operation, or why there is none", async () => {
  page.answer = async () => ["one", "two"];
  WebViewUtil.visibleText(view);
  await settled();
  page.answer = async () => Promise.reject(new Error("gone"));
  WebViewUtil.visibleText(view);
  WebViewUtil.displayFontUrl(view, "A", "B");
  await settled();
  expect(page.posted).toEqual([
    { event: "visible-text", nodeList: ["one", "two"] },
    { error: "gone" },
    { error: "gone" },
    { event: "font-loaded" },
  ]);
});

it("reports a tap on a note", () => {
  WebViewUtil.createOneNote(view, { key: "1", chapterIndex: 0, text: "", range: "", notes: "", color: "" });
  const onClick = page.asked[0]?.[2] as (event: unknown) => void;
  onClick({ target: { dataset: { key: "17" } } });
  expect(page.posted).toEqual([{ event: "click-note", noteKey: "17" }]);
});

it("goes back to the place of read-aloud once", () => {
  vi.useFakeTimers();
  ConfigService.setObjectConfig("7", { text: "Here" }, "ttsLocation");
  // An empty text makes the call return before it deletes anything, so the stored place survives
  // for the next call.
  WebViewUtil.goToTtsLocation(view, { chapterDocIndex: "2", text: "" }, "7");
  expect(ConfigService.getAllObjectConfig("ttsLocation")).toHaveProperty("7");
  WebViewUtil.goToTtsLocation(view, { chapterDocIndex: "2", text: "Here" }, "7");
  expect(ConfigService.getAllObjectConfig("ttsLocation")).not.toHaveProperty("7");
  // The scroll waits on a timer, which the fake clock runs off at once.
  vi.runAllTimers();
  vi.useRealTimers();
  expect(page.asked).toEqual([
    ["goToChapterDocIndex", 2],
    ["scrollToText", "Here"],
  ]);
});
