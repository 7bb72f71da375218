import { beforeEach, expect, it, vi } from "vitest";
import { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { getBatchTrans, getWordDefinitions } from "@/services/account/readerApi";
import { useManagerStore } from "@/stores/managerStore";
import { EnginePage } from "../../../test/enginePage";
import { clearSettings, storeSettings } from "../../../test/settings";
import { BookTranslation } from "../aids/bookTranslation";
import { ReadingSession } from "../session/readingSession";
import { receiveMessage } from "./receive";

const limit = "You have reached the daily limit";
vi.mock("@/services/account/readerApi", () => ({
  getBatchTrans: vi.fn(async (texts: string[]) => ({
    data: { texts: texts.flatMap((text) => (text === "lost" ? [] : text === "late" ? limit : `${text}!`)) },
  })),
  getWordDefinitions: vi.fn(async () => ({ data: { results: [{ word: "whale" }] } })),
}));

/** Says it to a reader that was just opened, and gives what the page is asked then. */
async function say(event: string, fields: object = {}) {
  const page = new EnginePage();
  const session = new ReadingSession(new Book("7", "", "", "", "", "", "EPUB", "", 0, 0, "", ""), false);
  session.webView.current = page.view;
  await receiveMessage(JSON.stringify({ event, ...fields }), session);
  return page.asked;
}

beforeEach(() => {
  vi.clearAllMocks();
  clearSettings();
  storeSettings({ lang: "en", fullTranslationMode: "both" });
  useManagerStore.setState({ isAuthed: true });
  for (const list of ["fullTranslationBooks", "wordDefinitionBooks"]) ConfigService.setListConfig("7", list);
});

it("asks once for each text, but again after the daily limit", async () => {
  await say("batch-trans-texts", { texts: ["a", "__proto__", "late"] });
  expect(await say("batch-trans-texts", { texts: ["b", "lost"] })).toEqual([]);
  const texts = ["late", "a", "c", "b", "__proto__"];
  const results = [limit, "a!", "c!", "b!", "__proto__!"];
  expect(await say("batch-trans-texts", { texts })).toEqual([["handleBatchTransResult", texts, results]]);
  expect(getBatchTrans).toHaveBeenLastCalledWith(["late", "c"], "Automatic", "English");
});

it("checks once a second, and does not forget the last page", () => {
  const translation = new BookTranslation();
  expect([5_000, 5_400, 5_800, 7_100].map((now) => translation.planCheck(now))).toEqual([0, 600, null, 0]);
});

it("has hard words explained at the level of the text's language, but no Korean ones", async () => {
  expect(await say("audio-text", { nodeList: ["한국어 문장입니다"] })).toEqual([]);
  const asked = await say("audio-text", { nodeList: ["これはくじらです"] });
  expect(asked).toEqual([["handleWordDefinitionResult", [{ word: "whale" }], "ja", "en"]]);
  expect(getWordDefinitions).toHaveBeenCalledExactlyOnceWith(["これはくじらです"], "N3", "ja");
});

it.each([
  ["signed out", () => useManagerStore.setState({ isAuthed: false })],
  ["with AI switched off", () => storeSettings({ isDisableAI: "yes" })],
])("asks nothing %s", async (_name, arrange) => {
  expect(await say("page-changed")).toEqual([["getBatchTransTexts"]]);
  arrange();
  expect(await say("page-changed")).toEqual([]);
  expect(await say("batch-trans-texts", { texts: ["new"] })).toEqual([]);
  expect(await say("audio-text", { nodeList: ["A whale"] })).toEqual([]);
});
