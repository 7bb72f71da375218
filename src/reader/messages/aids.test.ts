/*
 * Sends page messages through receiveMessage to a reading session, then compares the calls that
 * the page gets back and the requests that reach the server functions with what is expected. Both
 * server functions are mocks, and a few special texts steer the translating one into a failure, a
 * limit notice or a change of settings. Translations and word meanings outlive the session that
 * asked for them, so a test that expects a request has to use a text, language, level or chapter
 * not asked for before.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { getBatchTrans, getWordDefinitions } from "@/services/account/readerApi";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { EnginePage } from "../../../test/enginePage";
import { clearSettings, storeSettings } from "../../../test/settings";
import { testBook } from "../../../test/testRecords";
import { BookTranslation } from "../aids/bookTranslation";
import { ReadingSession } from "../session/readingSession";
import { receiveMessage } from "./receive";

const limit = "You have reached the daily limit";
// Vitest lifts this call above the imports, so the factory runs before `limit` has a value. That
// works because `limit` is read only inside the mock, when a test calls it.
vi.mock("@/services/account/readerApi", () => ({
  getBatchTrans: vi.fn(async (texts: string[]) => {
    if (texts.includes("down")) return { code: 503, data: null };
    // Changes the target while the request is under way, as if the user had picked Italian before
    // the answer came.
    if (texts.includes("slow")) storeSettings({ fullTranslationTarget: "it" });
    const translated = texts.map((text) => (text === "lost" ? null : text === "late" ? limit : `${text}!`));
    // One language is reported for the whole batch, so Hallo and Welt together count as German. No
    // test here has French as its target, so other texts do not raise the question about the
    // target.
    const language = texts.includes("Hallo") ? "German" : texts.includes("Motto") ? "English" : "French";
    return { data: { texts: translated, language } };
  }),
  getWordDefinitions: vi.fn(async (texts: string[], _level: string, _language: string, to: string) => ({
    data: { results: texts.map((text) => ({ word: text.slice(-4), meanings: { [to]: `${text}?` } })) },
  })),
}));

/** Aborts the request when the book is left. */
const signal = expect.any(AbortSignal);
function openBook(language = "") {
  const book = testBook({ key: "7" });
  return new ReadingSession({ ...book, language }, false);
}

/** Sends a message to a session, by default a new one, and returns the calls that the page gets in reply. */
async function say(event: string, fields: object = {}, session = openBook()) {
  // A new page for each message, so the returned calls are this message's alone even when the
  // session is used again.
  const page = new EnginePage();
  session.webView.current = page.view;
  await receiveMessage(JSON.stringify({ event, ...fields }), session);
  return page.asked;
}

const explain = (soon: string[], ...later: string[]) =>
  say("nearby-texts", { nearby: { soon, texts: [...soon, ...later] } });

beforeEach(() => {
  vi.clearAllMocks();
  clearSettings();
  storeSettings({ lang: "en", fullTranslationMode: "both" });
  useManagerStore.setState({ isAuthed: true });
  for (const list of ["fullTranslationBooks", "wordDefinitionBooks"]) ConfigService.setListConfig("7", list);
});

it("asks once for each text, but again after the daily limit", async () => {
  // `__proto__` is a name that plain objects already answer to, so it would go wrong if
  // translations were kept under their texts in an ordinary object.
  await say("batch-trans-texts", { texts: ["a", "__proto__", "late"] });
  // A failed text does not affect the others.
  expect(await say("batch-trans-texts", { texts: ["b", "lost"] })).toEqual([
    ["handleBatchTransResult", ["b", "lost"], ["b!", null]],
  ]);
  const texts = ["late", "a", "c", "b", "__proto__"];
  const results = [limit, "a!", "c!", "b!", "__proto__!"];
  expect(await say("batch-trans-texts", { texts })).toEqual([["handleBatchTransResult", texts, results]]);
  // Each message had a session of its own, yet a, b and `__proto__` are not sent again. Only late,
  // whose answer was the limit notice, and the new c are.
  expect(getBatchTrans).toHaveBeenLastCalledWith(["late", "c"], "Automatic", "English", false, signal);
});

it("lets the page stop waiting after a failure, which is told once", async () => {
  const session = openBook();
  // The fourth argument turns true once this session has had a failure, which is why both rounds
  // share one session.
  for (const isTold of [false, true]) {
    const asked = await say("batch-trans-texts", { texts: ["down"] }, session);
    expect(asked).toEqual([["handleBatchTransResult", ["down"], [null]]]);
    expect(getBatchTrans).toHaveBeenLastCalledWith(["down"], "Automatic", "English", isTold, signal);
  }
});

it("shows no translation that was asked for before the user chose another language", async () => {
  expect(await say("batch-trans-texts", { texts: ["slow"] })).toEqual([]);
});

it("asks for another language for a book that is in this one, and takes this one when it is meant", async () => {
  storeSettings({ lang: "de" });
  let session = openBook();
  const answer = async (value: string | null) => {
    session = openBook();
    const answered = say("batch-trans-texts", { texts: ["Hallo"] }, session);
    // The sheet opens only after the mocked answer has come, and the message above stays pending
    // until the sheet is closed, so this polls instead of awaiting it.
    await expect.poll(() => useManagerStore.getState().currentSheet).toBe("generalListSheet");
    const { sheetListConfig } = useManagerStore.getState();
    expect(sheetListConfig.text).toContain("German");
    // The next page does not open the question again.
    await say("batch-trans-texts", { texts: ["Hallo", "Welt"] }, session);
    // The same object, not an equal one: a second sheet would have brought a new configuration.
    expect(useManagerStore.getState().sheetListConfig).toBe(sheetListConfig);
    useManagerStore.setState(value ? { sheetValue: { value, label: "" } } : { currentSheet: "" });
    await answered;
    useManagerStore.setState({ currentSheet: "" });
  };
  await answer(null);
  expect(ConfigService.getAllListConfig("fullTranslationBooks")).toEqual(["7"]);
  await answer("de");
  expect(ConfigService.getReaderConfig("fullTranslationTarget")).toBe("de");
  expect(await say("batch-trans-texts", { texts: ["Hallo"] }, session)).toEqual([
    ["handleBatchTransResult", ["Hallo"], ["Hallo!"]],
  ]);
});

it("translates a book on over a motto in the target language", async () => {
  const motto = ["handleBatchTransResult", ["Motto"], ["Motto!"]];
  expect(await say("batch-trans-texts", { texts: ["Motto"] }, openBook("de-AT"))).toEqual([motto]);
  const unmarked = openBook();
  await say("batch-trans-texts", { texts: ["Hallo"] }, unmarked);
  // Moves on to another chapter key, 7_1, so that the motto kept under 7_0 by the first half does
  // not answer.
  useReaderStore.setState({ currentChapterDocIndex: 1 });
  expect(await say("batch-trans-texts", { texts: ["Motto"] }, unmarked)).toEqual([motto]);
  useReaderStore.setState({ currentChapterDocIndex: 0 });
});

it("checks once a second, and does not forget the last page", () => {
  const translation = new BookTranslation(new AbortController().signal);
  // At 5,000 a check is due at once. At 5,400 the next may run at 6,000, thus in 600 ms. At 5,800
  // that one is already planned, hence null. At 7,100 more than a second has passed since it.
  expect([5_000, 5_400, 5_800, 7_100].map((now) => translation.requestDelay(now))).toEqual([0, 600, null, 0]);
});

it("has hard words explained at the level of the text's language, but no Korean ones", async () => {
  expect(await explain(["한국어 문장입니다"])).toEqual([]);
  const asked = await explain(["これはくじらです"]);
  const whale = { word: "じらです", meanings: { en: "これはくじらです?" } };
  expect(asked).toEqual([["handleWordDefinitionResult", [whale], "ja", "en"]]);
  expect(getWordDefinitions).toHaveBeenCalledExactlyOnceWith(
    ["これはくじらです"],
    "N3",
    "ja",
    "en",
    false,
    signal,
  );
});

it.each([
  [{}, "HSK3"],
  [{ currentChineseLevel: "5" }, "HSK5"],
])("names the Chinese level as learners do: %o is %s", async (settings, level) => {
  storeSettings(settings);
  await explain(["这是一条船"]);
  // Both rows use the same sentence, so meanings kept at HSK3 must not serve HSK5.
  expect(getWordDefinitions).toHaveBeenCalledExactlyOnceWith(
    ["这是一条船"],
    level,
    "zh",
    "en",
    false,
    signal,
  );
});

it("sends no text twice to have its words explained, unless in another language", async () => {
  await explain(["A ship"], "A boat");
  // Texts of later pages alone trigger no request.
  await explain(["A boat"], "An oar!");
  // Both texts went out with the first message, so A boat is answered already, and An oar! has to
  // wait until it is among the soon ones.
  expect(getWordDefinitions).toHaveBeenCalledTimes(1);
  const [[, words] = []] = await explain(["A boat", "An oar!"]);
  // The answer holds the words kept for the chapter, ship, boat and oar!, though A ship was not in
  // this message.
  expect(words).toHaveLength(3);
  expect(getWordDefinitions).toHaveBeenLastCalledWith(["An oar!"], "四级", "en", "en", false, signal);
  await explain(["A ship", "An oar!"]);
  expect(getWordDefinitions).toHaveBeenCalledTimes(2);
  storeSettings({ lang: "it" });
  const asked = await explain(["A boat"]);
  expect(asked).toEqual([
    ["handleWordDefinitionResult", [{ word: "boat", meanings: { it: "A boat?" } }], "en", "it"],
  ]);
});

it.each([
  ["signed out", () => useManagerStore.setState({ isAuthed: false })],
  ["with AI switched off", () => storeSettings({ isDisableAI: "yes" })],
])("asks nothing %s", async (_name, arrange) => {
  // Shows that both calls do come while asking is allowed, so the empty lists below are due to
  // `arrange`.
  expect(await say("page-changed")).toEqual([["getBatchTransTexts"], ["nearbyTexts"]]);
  arrange();
  expect(await say("page-changed")).toEqual([]);
  expect(await say("batch-trans-texts", { texts: ["new"] })).toEqual([]);
  expect(await explain(["A whale"])).toEqual([]);
});
