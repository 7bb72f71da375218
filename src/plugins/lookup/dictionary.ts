// Looks a word up: with the user's model, or in the account server's dictionary, whose entry an explanation follows.

import type { DictionaryEntry } from "@/kit/account/readerReplies";
import { DictLangList } from "@/kit/languages/dictLangList";
import { getFullTranslationTarget } from "@/kit/settings/fullTranslationTarget";
import { isOn, setting } from "@/kit/settings/setting";
import { getDictionary, getDictionaryStream } from "@/services/account/readerApi";
import { exportsWords, exportWord } from "@/services/integrations/outsideServices";
import { useReaderStore } from "@/stores/readerStore";
import { fillPrompt } from "../answers/aiModels";
import type { AnswerCycle, Source } from "../answers/answerCycle";
import { fromOwnModel, fromServer, mayAskServer } from "../answers/sources";
import { answerMarkup, entryMarkup } from "./entryTexts";

/**
 * Decides whether the user's own model is the dictionary, and looks words up with it or on the
 * account server. With a server entry, the entry is exported and shown first and the explanation
 * streams after it. Without one, the explanation itself is the result and is exported once it is
 * complete. The latest look-up is kept at module level, so it outlives the sheet that began it.
 */
export const hasOwnDictionary = (): boolean =>
  isOn("isEnableDict") && setting("defaultDictionary") === "custom-ai-dict-plugin";

/** The latest look-up. */
let latest = { word: "", ending: new AbortController() };

export async function lookUpWord(
  { word, from, bookName }: { word: string; from: string; bookName: string },
  cycle: AnswerCycle,
  onEntry: (entry: DictionaryEntry) => void,
): Promise<void> {
  const closed = cycle.reset();
  // Repeating a word ends its unfinished look-up, which would otherwise export the word a second
  // time. A different word leaves the earlier one running, as its export may still be due.
  if (latest.word === word) latest.ending.abort();
  const ending = new AbortController();
  latest = { word, ending };
  const { signal } = ending;
  // A word is exported with its whole entry, also when the sheet is closed before that has come.
  if (!exportsWords()) closed.addEventListener("abort", () => ending.abort());

  const to = getFullTranslationTarget();
  const { selectedSentence: sentence, currentChapter: chapter } = useReaderStore.getState();
  const found = { word, sentence, bookName, chapter };
  /** For a word whose explanation is its entry. */
  const explain = async (source: Source) => {
    // Collects the pieces on their way to the screen. The source gets the look-up's own signal,
    // not one from the cycle, so that closing the sheet does not cut an export short.
    const exported: Source = async (onPiece) => {
      let text = "";
      const failure = await source((piece) => {
        text += piece.text;
        onPiece(piece);
      }, signal);
      // A failed, aborted or blank explanation makes no card.
      const isWhole = !failure && !signal.aborted && text.trim();
      if (isWhole) void exportWord({ ...found, definition: answerMarkup(text.trim()) });
      return failure;
    };
    // Once the sheet is closed nothing can be shown, so the source runs with an empty receiver,
    // just for the export.
    await (closed.aborted ? exported(() => {}, signal) : cycle.run(exported, closed));
  };
  if (hasOwnDictionary()) {
    const content = fillPrompt("aiDict", { word, to });
    return explain(fromOwnModel("aiDict", [{ role: "user", content }]));
  }
  const source = DictLangList.find(({ value }) => value === from)?.label ?? "Automatic";
  const reply = mayAskServer() ? await getDictionary(word, source, to, signal) : undefined;
  if (signal.aborted) return;
  // A code other than 200 or an empty list counts as no entry, and the explanation then takes its
  // place.
  const entry = reply?.code === 200 ? reply.data?.[0] : undefined;
  const explanation = fromServer((...stream) =>
    getDictionaryStream(word, source, to, sentence, !entry, ...stream),
  );
  if (!entry) return explain(explanation);
  void exportWord({ ...found, definition: entryMarkup(entry) });
  if (closed.aborted) return;
  onEntry({ ...entry, word: entry.word || word });
  // Runs without the exporting wrapper, since the word has already been exported with its entry.
  await cycle.run(explanation, closed);
}
