// Assigns voices to a chapter's sentences: one for all or, with multi-role speech, one for each role that the server
// finds in the text.

import { getTextRules } from "@/kit/settings/getTextRules";
import { isOn } from "@/kit/settings/setting";
import { applyTextRulesToText } from "@/kit/text/textRules";
import { i18n } from "@/locales/i18n";
import { getSplitSentence } from "@/services/account/readerApi";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { castRoles, hasRoles, roleEngine, roles } from "../voices/roles";
import { deviceVoices, formerVoices, serverVoices } from "../voices/voiceLists";
import { type SpeechNode, SYSTEM_ENGINE } from "./clipList";
import type { Chapter } from "./player";

const LONGEST_ANALYSIS = 50_000;

interface Speech {
  text: string;
  role: string;
}

/** The last chapter that was analysed. It is kept so that a new speed or voice does not need another analysis. */
export class RoleAnalysis {
  text = "";
  speeches: readonly Speech[] = [];

  /** `left` aborts the requests when the book is left. */
  constructor(readonly left: AbortSignal) {}
}

export async function makeSpeechNodes(
  chapter: Chapter,
  bookKey: string,
  analysis: RoleAnalysis,
): Promise<SpeechNode[]> {
  const mayAnalyze = hasRoles(bookKey) && useManagerStore.getState().isAuthed && !isOn("isDisableAI");
  const cast =
    mayAnalyze && chapter.blocks.some((block) => block.length > 0)
      ? await speechesOf(chapter, analysis)
      : null;
  const { speechVoice, speechEngine } = useReaderStore.getState();
  const rules = getTextRules(bookKey);
  const parts = cast ?? chapter.blocks.flat().map((text) => ({ text, speechVoice, speechEngine }));
  return parts.map((part) => ({ ...part, speechText: applyTextRulesToText(part.text, rules) }));
}

/** Null if the chapter is to be read with a single voice. */
async function speechesOf(
  chapter: Chapter,
  analysis: RoleAnalysis,
): Promise<Omit<SpeechNode, "speechText">[] | null> {
  const speechEngine = roleEngine();
  const voices = await (speechEngine === SYSTEM_ENGINE ? deviceVoices() : serverVoices());
  const known = speechEngine === SYSTEM_ENGINE ? voices : [...voices, ...(await formerVoices())];
  const cast = castRoles(voices, (voice) => known.some(({ identifier }) => identifier === voice));
  const speeches = cast && (await analyzeSpeechRoles(chapter, analysis));
  return (
    speeches?.map(({ text, role }) => {
      const named = roles.find((each) => each.toLowerCase() === role) ?? "Narrator";
      const { voice = "", pitch } = cast?.get(named) ?? {};
      return { text, speechVoice: voice, speechPitch: pitch, speechEngine };
    }) ?? null
  );
}

async function analyzeSpeechRoles(
  { blocks }: Chapter,
  analysis: RoleAnalysis,
): Promise<readonly Speech[] | null> {
  const text = blocks.flat().join("");
  if (analysis.text === text) return analysis.speeches;
  if (text.length > LONGEST_ANALYSIS) {
    toast.error(i18n.t("The text is too long to analyze"));
    return null;
  }
  toast.loading(i18n.t("Analyzing roles, please wait..."), { id: "tts-analysis" });
  const texts = blocks.flatMap((block, index) => block.map((sentence) => ({ text: sentence, index })));
  const reply = await getSplitSentence(texts, analysis.left);
  toast.dismiss("tts-analysis");
  const speeches = reply?.data?.sentences ?? [];
  if (speeches.length === 0) {
    // Why the server has refused has been told.
    if (reply?.code === 200) toast.error(i18n.t("Analysis failed"));
    return null;
  }
  analysis.text = text;
  analysis.speeches = speeches;
  return speeches;
}
