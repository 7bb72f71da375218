// Messages for the features that need the account server: translation, word meanings and OCR.

import { translationTargetPicker } from "@/components/settings/translationTarget";
import { openListSheet } from "@/components/sheets/sheetRequests";
import { ConfigService } from "@/kit/settings/configService";
import { getFullTranslationTarget } from "@/kit/settings/fullTranslationTarget";
import { isOn, setting } from "@/kit/settings/setting";
import { detectLocalLanguage } from "@/kit/text/textAnalysis";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { loadOcrCache, recognisePage } from "../aids/pageText";
import { WebViewUtil } from "../bridge/webViewUtil";
import type { MessageHandlers, ReadingSession } from "../session/readingSession";

/**
 * Functions, so that a changed level counts from the next request on. A Chinese level 5 becomes
 * HSK5; the other two go out as they are stored.
 */
const levels = {
  zh: () => `HSK${setting("currentChineseLevel")}`,
  ja: () => setting("currentJapaneseLevel"),
  en: () => setting("currentEnglishLevel"),
};

/** Otherwise no text of the book may leave the device. */
const mayAsk = () => useManagerStore.getState().isAuthed && !isOn("isDisableAI");
const isListed = (list: string, { book }: ReadingSession) =>
  ConfigService.getAllListConfig(list).includes(book.key);

/**
 * Loaded content or a turned page makes askForTexts ask the page for its texts, which come back as
 * the two text messages handled below.
 */
export const aidMessages: MessageHandlers = {
  "content-loaded": (_, session) => askForTexts(session),
  "page-changed": (_, session) => askForTexts(session),

  "batch-trans-texts": async ({ texts }, session) => {
    if (!texts?.length || !mayAsk()) return;
    const { webView, translation } = session;
    const target = getFullTranslationTarget();
    const results = await translation.translate(chapterKey(session), texts, target);
    // The target language was changed meanwhile, and the page has asked again.
    if (target !== getFullTranslationTarget()) return;
    // Without results each text gets null, or the page would go on waiting for them.
    WebViewUtil.handleBatchTransResult(webView, texts, results ?? texts.map(() => null));
    // No results mean that the text is in the target language already. The flag is set before the
    // wait, so texts of further pages that arrive while the sheet is open do not open a second
    // one.
    if (results || translation.isAskingForTarget || session.isClosed) return;
    translation.isAskingForTarget = true;
    await askForOtherTarget(session, target);
    translation.isAskingForTarget = false;
  },

  "nearby-texts": async ({ nearby }, session) => {
    const { soon, texts } = nearby;
    // Texts of later pages are sent along with those needed soon, but do not start a request by
    // themselves.
    if (soon.length === 0 || !isListed("wordDefinitionBooks", session) || !mayAsk()) return;
    const { webView, meanings } = session;
    // All texts count here, not just those needed soon, which gives the detection more to go by.
    const language = detectLocalLanguage(texts.join(" "));
    if (language === "ko") {
      const unsupported =
        "Unsupported language for word definition, currently only Chinese, Japanese and English are supported";
      if (!meanings.isUnsupportedReported) toast.error(i18n.t(unsupported), { id: "wordDefinitions" });
      meanings.isUnsupportedReported = true;
      return;
    }
    // Korean has returned above, so `levels` has an entry for what is left: zh, ja or en.
    const learner = { level: levels[language](), language, to: setting("lang") };
    const results = await meanings.find(chapterKey(session), nearby, learner);
    if (results.length > 0) WebViewUtil.handleWordDefinitionResult(webView, results, language);
  },

  "get-ocr-result": async ({ index }, session) => {
    const { book, webView } = session;
    if (book.format !== "PDF") return;
    const kept = await loadOcrCache(book, index);
    if (session.isClosed) return;
    // Kept text is shown even when signed out or with AI switched off; only recognising a new page
    // needs permission.
    if (kept === undefined && !mayAsk()) return explainRefusal();
    const text = kept ?? (await recognisePage(book, index));
    if (text !== undefined) WebViewUtil.sendOcrResult(webView, text, index);
  },
};

/** The name of the cache file. */
const chapterKey = ({ book }: ReadingSession) =>
  `${book.key}_${useReaderStore.getState().currentChapterDocIndex}`;

function askForTexts(session: ReadingSession): void {
  const { webView, translation, isRawPDF } = session;
  const isTranslated = isListed("fullTranslationBooks", session) && setting("fullTranslationMode") !== "no";
  const isExplained = isListed("wordDefinitionBooks", session) && !isRawPDF;
  if (!(isTranslated || isExplained) || !mayAsk()) return;
  // 0 means now, a number the milliseconds to wait, and null that a check is planned already. That
  // one covers this page too, since it asks for the texts only when it runs.
  const delay = translation.requestDelay();
  const check = () => {
    if (isTranslated) WebViewUtil.getBatchTransTexts(webView);
    if (isExplained) WebViewUtil.nearbyTexts(webView);
  };
  if (delay === 0) check();
  else if (delay !== null) session.later(delay, check);
}

/** The book is in the target language already. If the user does not choose another, everything stays as it is. */
async function askForOtherTarget({ translation }: ReadingSession, language: TextKey) {
  const { sheet } = translationTargetPicker();
  const answer = await openListSheet({
    title: sheet.title,
    text: i18n.t("This book is already in {{language}}. Which language should it be translated into?", {
      language: i18n.t(language),
    }),
    list: sheet.rows.map((row) => ({ ...row, isOwnName: true })),
    defaultValue: sheet.current,
    target: "translationTarget",
    height: 600,
  });
  // Set whether or not a row was picked, so that the question is put only once in a session.
  translation.isTargetConfirmed = true;
  if (answer) sheet.onPick(answer.value);
}

/** Tells why a scanned page is not converted to text. */
function explainRefusal(): void {
  // Switched-off AI is named first, since signing in would not help as long as it lasts. Otherwise
  // mayAsk can only have refused for the missing sign-in.
  const reason = isOn("isDisableAI") ? "AI features are switched off" : "Please sign in to use this feature";
  toast.plain(`${i18n.t("Convert PDF to Text")}: ${i18n.t(reason)}`, { id: "recognition" });
}
