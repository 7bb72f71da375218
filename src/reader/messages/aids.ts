// What the account server adds to an open book: its translation, the meanings of hard words, the text of scanned pages.

import { ConfigService } from "@/kit/settings/configService";
import { getFullTranslationTarget } from "@/kit/settings/fullTranslationTarget";
import { isOn, setting } from "@/kit/settings/setting";
import { detectLocalLanguage } from "@/kit/text/textAnalysis";
import { i18n } from "@/locales/i18n";
import { getWordDefinitions } from "@/services/account/readerApi";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { loadOcrCache, recognisePage } from "../aids/pageText";
import { WebViewUtil } from "../bridge/webViewUtil";
import type { MessageHandlers, ReadingSession } from "../session/readingSession";

const levels = {
  zh: () => setting("currentChineseLevel") || "HSK3",
  ja: () => setting("currentJapaneseLevel") || "N3",
  en: () => setting("currentEnglishLevel") || "四级",
};

/** Nothing of a book leaves the device otherwise. */
const mayAsk = () => useManagerStore.getState().isAuthed && !isOn("isDisableAI");
const isListed = (list: string, { book }: ReadingSession) =>
  ConfigService.getAllListConfig(list).includes(book.key);

export const aidMessages: MessageHandlers = {
  "content-loaded": (_, session) => handleBatchTranslation(session),
  "page-changed": (_, session) => handleBatchTranslation(session),

  "batch-trans-texts": async ({ texts }, { book, webView, translation }) => {
    if (!texts?.length || !mayAsk()) return;
    const key = `${book.key}_${useReaderStore.getState().currentChapterDocIndex}`;
    const results = await translation.translate(key, texts, getFullTranslationTarget() ?? "English");
    if (results) WebViewUtil.handleBatchTransResult(webView, texts, results);
  },

  "audio-text": async ({ nodeList }, session) => {
    if (nodeList.length === 0 || !isListed("wordDefinitionBooks", session) || !mayAsk()) return;
    const language = detectLocalLanguage(nodeList.slice(0, 500).join(" "));
    if (language === "ko") {
      const unsupported =
        "Unsupported language for word definition, currently only Chinese, Japanese and English are supported";
      toast.error(i18n.t(unsupported), { id: "wordDefinitions" });
      return;
    }
    const results = (await getWordDefinitions(nodeList, levels[language](), language))?.data?.results;
    if (results) WebViewUtil.handleWordDefinitionResult(session.webView, results, language);
  },

  "get-ocr-result": async ({ index }, { book, webView }) => {
    if (book.format !== "PDF") return;
    const kept = await loadOcrCache(book, index);
    if (kept === undefined && !mayAsk()) return explainRefusal();
    const text = kept ?? (await recognisePage(book, index));
    if (text !== undefined) WebViewUtil.sendOcrResult(webView, text, index);
  },
};

function handleBatchTranslation(session: ReadingSession): void {
  if (!isListed("fullTranslationBooks", session) || setting("fullTranslationMode") === "no" || !mayAsk())
    return;
  const delay = session.translation.planCheck();
  const check = () => WebViewUtil.getBatchTransTexts(session.webView);
  if (delay === 0) check();
  else if (delay !== null) session.later(delay, check);
}

/** Without its text a scanned page stays a picture, and the reader should know why. */
function explainRefusal(): void {
  const reason = isOn("isDisableAI") ? "AI features are switched off" : "Please sign in to use this feature";
  toast.plain(`${i18n.t("Convert PDF to Text")}: ${i18n.t(reason)}`, { id: "recognition" });
}
