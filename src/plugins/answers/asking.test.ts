// Translation, dictionary and assistant without their sheets, against a real account server and a model.

import { once } from "node:events";
import { afterAll, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { serviceRecords } from "@/services/integrations/outsideServices";
import { DatabaseService } from "@/services/records/databaseService";
import { useManagerStore } from "@/stores/managerStore";
import { eventOf, startLanguageModel } from "../../../test/account/languageModel";
import { signIn } from "../../../test/account/signIn";
import { startTestServer } from "../../../test/account/testServer";
import { startSmallServer } from "../../../test/servers/frame";
import { clearSettings, storeSettings } from "../../../test/settings";
import { testPlugin } from "../../../test/testRecords";
import { Assistant } from "../assistant/assistant";
import { lookUpWord } from "../lookup/dictionary";
import { entryMarkup, entryText } from "../lookup/entryTexts";
import { chosenEngine } from "../lookup/translation";
import { deleteModel, listModels, migrateAiModels, readModel, saveModel } from "./aiModels";
import { AnswerCycle } from "./answerCycle";

/**
 * The model has to start first, since the account server is given its settings. Both routes,
 * through the server and through the user's own model, thus end at the same model, and
 * `model.asked` records the requests of both.
 */
const model = await startLanguageModel();
const server = await startTestServer({ languageModel: model.settings });
afterAll(() => Promise.all([model.stop(), server.stop()]));
// The cycle logs each failed answer, and several tests fail on purpose.
vi.spyOn(console, "error").mockImplementation(() => {});

const patience = { timeout: 30_000 };
/**
 * Shared by all tests. A run without a signal of its own resets the cycle first, which aborts
 * whatever was still running.
 */
const cycle = new AnswerCycle();
const translate = (target: string) =>
  cycle.run(chosenEngine().translate("Да", { source: "Russian", target }));
const word = { word: "кот", from: "auto", bookName: "" };
/**
 * One login serves the whole file. The flag is set only after `signIn` has resolved, so a failed
 * login is tried again before the next test.
 */
let isSignedIn = false;

beforeEach(async () => {
  if (!isSignedIn) await signIn(server);
  isSignedIn = true;
  useManagerStore.setState({ isAuthed: true, currentSheet: "" });
  clearSettings();
  ConfigService.removeItem("aiAskHistory");
  // Without a `respond` function the model answers with `pieces`. The list of requests starts
  // empty, so that tests can count from zero.
  Object.assign(model, { respond: null, pieces: ["Yes"], asked: [] });
});

/**
 * The empty provider is stored as "custom". The fixed key "1" lets the settings, here and in the
 * dictionary case below, name this model.
 */
async function chooseOwnAssistant(): Promise<void> {
  await saveModel(
    { providerId: "", endpoint: model.settings.url, modelName: "M", modelId: "m", apiKey: "own key" },
    "1",
  );
  storeSettings({
    isEnableAIAssistance: "yes",
    defaultAIAssistance: "custom-ai-assistance-plugin",
    aiAssistanceModel: "1",
  });
}

it("shows only the last of five translations, and hangs up on the others", async () => {
  const hungUp: Promise<unknown>[] = [];
  // Only the Korean request is ever finished. The others get one event and stay open, so their
  // "close" can come only from the side that asked.
  model.respond = (response, asked) => {
    if (asked.includes("Korean")) return response.end(`${eventOf("네")}data: [DONE]\n\n`);
    hungUp.push(once(response, "close"));
    return response.write(eventOf("overtaken"));
  };
  const earlier = [];
  for (const target of ["English", "French", "German", "Italian"]) {
    earlier.push(translate(target));
    // `translate` clears the text before it returns, so each wait sees the text of its own
    // request, and each request is truly under way before the next overtakes it.
    await expect.poll(() => cycle.shown.getState().text, patience).toBe("overtaken");
  }
  await translate("Korean");
  // An aborted run resolves with null instead of rejecting or handing out its half text.
  expect(await Promise.all(earlier)).toEqual([null, null, null, null]);
  await Promise.all(hungUp);
  expect(cycle.shown.getState()).toEqual({ text: "네", isRunning: false, failure: "" });
});

it("sends nothing to the server while AI is switched off", async () => {
  storeSettings({ isDisableAI: "yes" });
  await translate("English");
  await lookUpWord(word, cycle, () => {});
  // `send` does not return a promise to wait for, so the failure is polled.
  new Assistant("7", () => "The chapter", cycle).send("ask", "Why?");
  await expect.poll(() => cycle.shown.getState().failure, patience).toBe("AI features are switched off");
  expect(model.asked).toEqual([]);
  // The sheet was set to "" before the test, so one of these three calls must have changed it.
  expect(useManagerStore.getState().currentSheet).toBe("allowThirdSheet");
});

it.each(["the server", "the user's model"])(
  "exports a word once and whole, though its sheet was closed before the answer of %s",
  async (who) => {
    const exported: string[] = [];
    // Stands in for Anki: every action succeeds, and the definition of each added note is
    // collected.
    const anki = await startSmallServer(({ body }) => {
      const { action, params } = JSON.parse(body.toString());
      if (action === "addNote") exported.push(params.note.fields.Definition);
      return { body: { result: 1 } };
    });
    onTestFinished(anki.stop);
    const { hostname: host, port } = new URL(anki.url);
    const record = { host, port, deckName: "Words", modelName: "known" };
    await serviceRecords.write("ankiSyncConfig", record);
    if (who !== "the server") await chooseOwnAssistant();
    // Spreading `false` adds nothing, so the server case keeps the dictionary settings cleared.
    storeSettings({
      isEnableAnkiSync: "yes",
      ...(who !== "the server" && {
        isEnableDict: "yes",
        defaultDictionary: "custom-ai-dict-plugin",
        aiDictModel: "1",
      }),
    });
    // Each request gets the first half of its answer at once, and the rest only when its held
    // function is called. The cut runs through the bold word: "A **c" and "at**" give a strong
    // "cat" only if the answer is exported whole.
    const held: (() => void)[] = [];
    model.respond = (response) => {
      response.write(eventOf("A **c"));
      held.push(() => response.end(`${eventOf("at**")}data: [DONE]\n\n`));
    };
    void lookUpWord(word, cycle, () => {});
    // The first request must have reached the model before the second look-up replaces it.
    // Otherwise nothing would be under way that could be exported twice.
    await expect.poll(() => held.length, patience).toBe(1);
    // Another language was chosen, and then the sheet was closed.
    void lookUpWord(word, cycle, () => {});
    await expect.poll(() => held.length, patience).toBe(2);
    cycle.reset();
    // The server first looks for an entry, then asks for an explanation.
    const finish = setInterval(() => {
      // `splice(0)` empties the list, so each answer is ended once. The interval goes on because
      // ending one answer can lead to a further request, which is held in turn.
      for (const end of held.splice(0)) end();
    }, 50);
    onTestFinished(() => clearInterval(finish));
    // Two look-ups of the same word were begun, yet exactly one note is expected.
    await expect.poll(() => exported, patience).toEqual([expect.stringContaining("<strong>cat</strong>")]);
  },
);

it("hangs up on a look-up whose sheet was closed, when no service gets the word", async () => {
  // The model never answers here, so the promise resolves only when the look-up closes the
  // connection. Unlike in the test before, no Anki export is switched on that would need the rest
  // of the answer.
  const hungUp = new Promise((resolve) => {
    model.respond = (response) => response.on("close", resolve);
  });
  void lookUpWord(word, cycle, () => {});
  await expect.poll(() => model.asked.length, patience).toBe(1);
  cycle.reset();
  await hungUp;
});

it("explains in full a word that has no entry", async () => {
  const onEntry = vi.fn();
  await lookUpWord(word, cycle, onEntry);
  // The model's "Yes" is no dictionary entry, so the look-up asks a second time, now for an
  // explanation, and shows that answer as plain text.
  expect(onEntry).not.toHaveBeenCalled();
  expect(JSON.stringify(model.asked.at(-1))).toContain("all its meanings");
  expect(cycle.shown.getState().text).toBe("Yes");
});

it("writes an entry as text and as safe markup", () => {
  const meaning = [
    { type: "n.", definition: "<b>cat", examples: [{ sentence: "Кот спит", translation: "It sleeps" }] },
  ];
  // The inflected form is given twice, and the markup must show it once.
  const entry = {
    word: "кот",
    pronunciation: "",
    audio: "",
    form: ["коты", "коты"],
    meaning,
    comparison: [],
  };
  // Plain text keeps "<b>" as it stands, while the markup below has to escape it. Empty fields
  // such as the pronunciation leave no heading behind.
  expect(entryText(entry)).toBe("Word: кот\n\nMeanings:\n[n.] <b>cat\nExamples:\n1. Кот спит\n   It sleeps");
  expect(entryMarkup(entry)).toMatch(/\[Inflection\]<\/p>коты<p>.*&lt;b&gt;cat/);
});

it.each(["the server", "the user's model"])("keeps no failed answer of %s, and asks again", async (who) => {
  if (who !== "the server") await chooseOwnAssistant();
  const assistant = new Assistant("7", () => "Глава\nпервая", cycle);
  const kept = () => ConfigService.getObjectConfig("7", "aiAskHistory", []);
  // Two ways to fail: an answer that stops after "Half", and one without any text.
  for (const pieces of [["Half", null], []]) {
    model.pieces = pieces;
    // The second `send` comes while the first is still running, so it is turned down with false.
    expect([assistant.send("ask", "Why?"), assistant.send("ask", "Too early")]).toEqual([true, false]);
    await expect.poll(() => cycle.shown.getState().failure, patience).not.toBe("");
  }
  model.pieces = ["Because"];
  assistant.retry();
  const question = { role: "user", content: "Why?" };
  // Neither the failed attempts nor the half answer are kept: after the retry the history holds
  // one question and one answer.
  await expect.poll(kept, patience).toEqual([question, { role: "assistant", content: "Because" }]);
  // The chapter's line break has become a space in the system message.
  const system = { role: "system", content: expect.stringContaining("Глава первая") };
  expect(model.asked.at(-1)?.body).toMatchObject({ messages: [system, question] });
});

it.each(["the server", "the user's model"])(
  "stops an answer of %s at once, and keeps what came",
  async (who) => {
    if (who !== "the server") await chooseOwnAssistant();
    // The chapter may also come as a promise; other tests hand it over directly.
    const assistant = new Assistant("7", async () => "The chapter", cycle);
    const hungUp = new Promise((resolve) => {
      model.respond = (response) => {
        response.on("close", resolve);
        response.write(eventOf("Half an answer"));
      };
    });
    assistant.send("ask", "Why?");
    await expect.poll(() => cycle.shown.getState().text, patience).toBe("Half an answer");
    assistant.stop();
    // Nothing is awaited between `stop` and these two checks, so the stop and the keeping of the
    // half answer must both happen synchronously.
    expect(cycle.shown.getState().isRunning).toBe(false);
    expect(assistant.conversations.getState().ask.at(-1)?.content).toBe("Half an answer");
    await hungUp;
    model.respond = null;
    // `send` returns false while an answer is running, so true shows that the stopped one no
    // longer blocks the next.
    expect(assistant.send("ask", "And then?")).toBe(true);
    await expect.poll(() => assistant.conversations.getState().ask.at(-1)?.content, patience).toBe("Yes");
  },
);

it.each([
  ["it", "Italian"],
  ["zhTW", "Traditional Chinese"],
  ["slSI", "Slovenian"],
  ["ms", "Malay"],
])("translates, explains and answers in the language of the interface (%s)", async (lang, name) => {
  storeSettings({ lang });
  expect(chosenEngine().start.target).toBe(name);
  await lookUpWord(word, cycle, () => {});
  new Assistant("7", () => "", cycle).send("chat", "Кот");
  await expect.poll(() => cycle.shown.getState().isRunning, patience).toBe(false);
  // The look-up makes two requests, one for an entry and one for the explanation, and the
  // assistant makes the third. Each must name the language.
  expect(model.asked).toHaveLength(3);
  for (const { body } of model.asked) expect(JSON.stringify(body)).toContain(`in ${name}`);
});

it("keeps models' keys out of the settings, and deletes a model with its key and its tasks", async () => {
  await chooseOwnAssistant();
  const config = { endpoint: "https://old.example", apiKey: "old key" };
  // A record as earlier versions left it: a model among the plugins, with its key in the open
  // config.
  await DatabaseService.saveRecord(testPlugin({ key: "2", type: "ai", config }), "plugins");
  await migrateAiModels();
  const records = listModels();
  // Reads the list taken before the deletion. The record of model "1" is therefore still at hand
  // afterwards, and its empty key shows that the secret itself is gone, not just the record.
  const keys = async () => (await Promise.all(records.map(readModel))).map((read) => read?.apiKey);
  expect(await keys()).toEqual(["own key", "old key"]);
  // Covers both places: the migrated records, and whatever is left among the plugins.
  expect(JSON.stringify([records, await DatabaseService.getAllRecords("plugins")])).not.toMatch(
    /(own|old) key/,
  );
  await deleteModel("1");
  expect(await keys()).toEqual(["", "old key"]);
  expect(ConfigService.getReaderConfig("aiAssistanceModel")).toBe("");
});
