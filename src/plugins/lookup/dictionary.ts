// Looks a word up: with the user's model, or in the account server's dictionary, whose entry an explanation follows.

import type { DictionaryEntry } from "@/kit/account/readerReplies";
import { DictLangList } from "@/kit/languages/dictLangList";
import { getFullTranslationTarget } from "@/kit/settings/fullTranslationTarget";
import { isOn, setting } from "@/kit/settings/setting";
import { getDictionary, getDictionaryStream } from "@/services/account/readerApi";
import { exportWord } from "@/services/integrations/outsideServices";
import { useReaderStore } from "@/stores/readerStore";
import { fillPrompt } from "../answers/aiModels";
import type { AnswerCycle, Source } from "../answers/answerCycle";
import { fromOwnModel, fromServer, mayAskServer } from "../answers/sources";
import { answerMarkup, entryMarkup } from "./entryTexts";

export const hasOwnDictionary = (): boolean =>
  isOn("isEnableDict") && setting("defaultDictionary") === "custom-ai-dict-plugin";

export async function lookUpWord(
  { word, from, bookName }: { word: string; from: string; bookName: string },
  cycle: AnswerCycle,
  onEntry: (entry: DictionaryEntry) => void,
): Promise<void> {
  const signal = cycle.reset();
  const to = getFullTranslationTarget();
  const { selectedSentence: sentence, currentChapter: chapter } = useReaderStore.getState();
  const found = { word, sentence, bookName, chapter };
  /** The word counts as looked up also when the sheet was closed before the answer was whole. */
  const explain = async (source: Source) => {
    const answer = await cycle.run(source, signal);
    if (!answer || answer.text) void exportWord({ ...found, definition: answerMarkup(answer?.text) });
  };
  if (hasOwnDictionary()) {
    const content = fillPrompt("aiDict", { word, to });
    return explain(fromOwnModel("aiDict", [{ role: "user", content }]));
  }
  const source = DictLangList.find(({ value }) => value === from)?.label ?? "Automatic";
  const reply = mayAskServer() ? await getDictionary(word, source, to) : undefined;
  if (signal.aborted) return;
  const entry = reply?.code === 200 ? reply.data?.[0] : undefined;
  if (entry) {
    onEntry({ ...entry, word: entry.word || word });
    void exportWord({ ...found, definition: entryMarkup(entry) });
  }
  const explanation = fromServer((...stream) =>
    getDictionaryStream(word, source, to, sentence, !entry, ...stream),
  );
  if (entry) await cycle.run(explanation, signal);
  else await explain(explanation);
}
