// The session's client for the server's services for the reader. Failures are shown here, except where the caller has a
// place for them, as for streams, speech and sending a book. After a 401 the session ends and most give nothing.

import type { StreamEnd, StreamPiece } from "@/kit/account/exchange";
import { type AnswerMode, type ChatMessage, ReaderRequest } from "@/kit/account/readerRequest";
import type { ServerReply } from "@/kit/account/serverReply";
import { interfaceLanguage } from "@/kit/settings/fullTranslationTarget";
import { getMimeType } from "@/kit/util/mimeTypes";
import { i18n } from "@/locales/i18n";
import { showAlert } from "../alert";
import { toast } from "../toast";
import { reported, ServerRefusal, sessionClient } from "./sessionClient";

type OnPiece = (piece: StreamPiece) => void;

export const { get: getReaderRequest, reset: resetReaderRequest } = sessionClient(ReaderRequest);

const FAILURE = "Fetch failed, error code";
const QUOTA_USED_UP = 20009;
const QUOTA_ALERT_PAUSE = 10_000;

/** Endless while one is shown. */
let noQuotaAlertBefore = 0;

export const getTransStream = (
  text: string,
  from: string,
  to: string,
  onPiece: OnPiece,
  signal?: AbortSignal,
): Promise<StreamEnd> => getReaderRequest().getTransStream({ text, from, to }, onPiece, signal);

/** @public */
export const getSummaryStream = (
  text: string,
  to: string,
  onPiece: OnPiece,
  signal?: AbortSignal,
): Promise<StreamEnd> => getReaderRequest().getSummaryStream({ text, to }, onPiece, signal);

export const getAnswerStream = (
  text: string,
  question: string,
  history: readonly ChatMessage[],
  mode: AnswerMode,
  onPiece: OnPiece,
  signal?: AbortSignal,
): Promise<StreamEnd> =>
  getReaderRequest().getAnswerStream(
    { text, question, history: history.slice(-5), mode, to: interfaceLanguage() },
    onPiece,
    signal,
  );

export function getDictionaryStream(
  word: string,
  from: string,
  to: string,
  sentence: string,
  isFullAnalysis: boolean,
  onPiece: OnPiece,
  signal?: AbortSignal,
): Promise<StreamEnd> {
  const wanted = { word, from, to, sentence, is_full_analysis: isFullAnalysis };
  return getReaderRequest().getDictionaryStream(wanted, onPiece, signal);
}

/** Shows no error: the explanation that is requested next would show the same one. */
export const getDictionary = async (word: string, from: string, to: string, signal?: AbortSignal) =>
  inSession(await getReaderRequest().getDictionary({ word, from, to }, signal), true);

/** `to` is the code of an interface language. */
export const getWordDefinitions = async (
  texts: readonly string[],
  level: string,
  lang: string,
  to: string,
  isFailureKnown = false,
  signal?: AbortSignal,
) =>
  inSession(await getReaderRequest().analyzeText({ texts, level, lang, to }, signal), isFailureKnown, signal);

export const getBatchTrans = async (
  texts: readonly string[],
  from: string,
  to: string,
  isFailureKnown = false,
  signal?: AbortSignal,
) => inSession(await getReaderRequest().getBatchTrans({ texts, from, to }, signal), isFailureKnown, signal);

export const getBookMetadata = async (name: string, author: string, signal?: AbortSignal) =>
  inSession(await getReaderRequest().getBookMetadata({ name, author }, signal), false, signal);

export const analyzeBookTitle = async (title: string) =>
  inSession(await getReaderRequest().analyzeBookTitle({ title }));

/** Shows no error: the translation of the same text shows its own. */
export const detectLanguage = async (text: string, signal?: AbortSignal) =>
  inSession(await getReaderRequest().detectLanguage({ text }, signal), true);

/** `image` is a data address. */
export const getOcrResult = async (image: string) =>
  reported(await getReaderRequest().getOcrResult({ image_base64: image }), FAILURE);

/** Shows no error: the voice list has a place for it. */
export const getServerVoices = () => getReaderRequest().getVoices();

/** Gives a reply on success and when the day's quota is used up (20009). Rejects when the server has no sound. */
export async function getTTSAudio(
  text: string,
  language: string,
  voice: string,
  speed: number,
  pitch: number,
  isFirst: boolean,
  signal?: AbortSignal,
) {
  const wanted = { text, language, voice, speed, pitch, is_first: isFirst };
  const reply = await getReaderRequest().getTTSAudio(wanted, signal);
  if (signal?.aborted) return undefined;
  if (reply.code === 401) return inSession(reply);
  if (reply.code === 200) return reply;
  if (reply.code !== QUOTA_USED_UP) throw new ServerRefusal(reply);
  if (Date.now() >= noQuotaAlertBefore) void alertVoiceQuota(reply.data?.ttl);
  return reply;
}

export async function getSplitSentence(
  texts: readonly { text: string; index: number }[],
  signal?: AbortSignal,
) {
  const reply = await getReaderRequest().getSplitSentence({ texts }, signal);
  if (signal?.aborted) return undefined;
  if (reply.code !== QUOTA_USED_UP) return reported(reply, FAILURE);
  const limit = i18n.t("You have reached the daily limit for this feature.");
  toast.error(`${limit} ${i18n.t("AI multi-role speech is paused for now.")} ${resetTime(reply.data?.ttl)}`);
  return reply;
}

/** Leaves the toast "send" standing for the caller to replace. */
export async function sendToKindle(path: string, email: string, fileName: string) {
  const name = path.slice(path.lastIndexOf("/") + 1);
  const type = getMimeType(path.slice(path.lastIndexOf(".") + 1)) ?? "application/octet-stream";
  const reply = await getReaderRequest().sendToKindle(
    { file: { path, name, type }, email, fileName },
    (share) => toast.loading(i18n.t("Sending", { progress: Math.round(share * 100) }), { id: "send" }),
  );
  if (reply.code !== 401) return reply;
  reported(reply, FAILURE, { id: "send" });
  return undefined;
}

/**
 * `isFailureKnown` keeps a request that every page repeats from showing the same error each time. Nothing is shown, either,
 * of a request that was given up.
 */
function inSession<Reply extends ServerReply>(
  reply: Reply,
  isFailureKnown = false,
  signal?: AbortSignal,
): Reply | undefined {
  if (signal?.aborted) return undefined;
  if (isFailureKnown && reply.code !== 401) return reply;
  return reported(reply, FAILURE).code === 401 ? undefined : reply;
}

async function alertVoiceQuota(ttl: number | null | undefined): Promise<void> {
  noQuotaAlertBefore = Number.POSITIVE_INFINITY;
  const message = i18n.t("Today's AI voice quota is used up. The device's own voices can still be used.");
  await showAlert(i18n.t("Insufficient AI voice quota"), ttl ? `${message} ${resetTime(ttl)}` : message);
  noQuotaAlertBefore = Date.now() + QUOTA_ALERT_PAUSE;
}

function resetTime(seconds: number | null | undefined): string {
  return i18n.t("Your quota will be reset in", { ttl: seconds ? (seconds / 3600).toFixed(1) : "" });
}
