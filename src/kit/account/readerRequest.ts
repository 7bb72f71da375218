// The client for the server's services for the reader: translation, dictionary, answers, speech, text recognition,
// facts about books, mail to a Kindle. Pages that are translated or explained while the user reads wait in a queue of
// their own; what the user has asked for passes them.

import * as v from "valibot";
import type { FormFile } from "@/device/network/http";
import { createQueue } from "../util/serialQueue";
import { BaseRequest, type ServerRequest } from "./baseRequest";
import type { StreamPiece } from "./exchange";
import { readerReplies as replies } from "./readerReplies";
import type { Shape } from "./serverReply";

export interface ChatMessage {
  role: string;
  content: string;
}

export type AnswerMode = "ask" | "chat";

interface Languages {
  from: string;
  to: string;
}

export interface SpeechRequest {
  text: string;
  language: string;
  voice: string;
  speed: number;
  pitch: number;
  /** True for the sentence that the listener is waiting for. */
  is_first: boolean;
}

/** A slow language model takes half a minute for a page. */
const background = createQueue();

const at = (name: string) => `/api/v1/pro/reader/${name}`;

export class ReaderRequest extends BaseRequest {
  getTransStream = this.streamed<{ text: string } & Languages>("get_llm_trans_stream");
  getSummaryStream = this.streamed<{ text: string; to: string }>("get_llm_sum_stream");
  getAnswerStream = this.streamed<{
    text: string;
    question: string;
    history: readonly ChatMessage[];
    mode: AnswerMode;
    /** The reader's language, for a question that has none of its own. */
    to: string;
  }>("get_llm_answer_stream");
  getDictionaryStream = this.streamed<
    { word: string; sentence: string; is_full_analysis: boolean } & Languages
  >("get_llm_dict_stream");

  getDictionary = (data: { word: string } & Languages, signal?: AbortSignal) =>
    this.executeRequest({ url: at("get_llm_dict"), shape: replies.dictionary, data, signal });
  detectLanguage = (data: { text: string }, signal?: AbortSignal) =>
    this.executeRequest({ url: at("detect_language"), shape: replies.language, data, signal });
  getSplitSentence = (data: { texts: readonly { text: string; index: number }[] }, signal?: AbortSignal) =>
    this.executeRequest({ url: at("get_llm_split_sentence"), shape: replies.sentences, data, signal });

  getBatchTrans = (data: { texts: readonly string[] } & Languages, signal?: AbortSignal) =>
    this.inBackground({ url: at("get_llm_batch_trans"), shape: replies.translations, data, signal });
  analyzeText = (
    data: { texts: readonly string[]; level: string; lang: string; to: string },
    signal?: AbortSignal,
  ) => this.inBackground({ url: at("analyze_text"), shape: replies.definitions, data, signal });

  getBookMetadata = (data: { name: string; author: string }, signal?: AbortSignal) =>
    this.executeRequest({ url: at("get_book_metadata"), shape: replies.metadata, data, signal });
  analyzeBookTitle = (data: { title: string }) => this.queued("analyze_book_title", replies.title, data);
  getGoogleFont = (family: string) => this.queued("get_google_font", v.unknown(), family);

  /** Needs no session. */
  getVoices = () =>
    this.executeRequest({ url: "/api/v1/public/reader/get_voices", shape: replies.voices, data: {} });
  getTTSAudio = (data: SpeechRequest, signal?: AbortSignal) =>
    this.executeRequest({ url: at("get_tts_audio"), shape: replies.audio, data, signal });
  getOcrResult = (data: { image_base64: string }) =>
    this.executeRequest({ url: at("get_ocr_result"), shape: replies.recognised, data });
  getOcrResultV2 = ({ file }: { file: FormFile }) =>
    this.executeRequest({
      url: at("get_ocr_result_v2"),
      shape: replies.recognised,
      form: { file, fields: {} },
    });

  /** `onProgress` gets the share that has been sent, from 0 to 1. */
  sendToKindle(
    { file, email, fileName }: { file: FormFile; email: string; fileName: string },
    onProgress?: (share: number) => void,
  ) {
    return this.requestWithRetry({
      url: at("send_to_kindle"),
      shape: v.unknown(),
      form: {
        file,
        fields: { email, file_name: fileName },
        onProgress: ({ done, total }) => {
          if (total > 0) onProgress?.(Math.min(1, done / total));
        },
      },
    });
  }

  private inBackground<Data>(wanted: ServerRequest<Data>) {
    return background(() => this.executeRequest(wanted));
  }

  private queued<Data>(name: string, shape: Shape<Data>, data: unknown) {
    return this.requestWithRetry({ url: at(name), shape, data });
  }

  private streamed<Body>(name: string) {
    return (data: Body, onPiece: (piece: StreamPiece) => void, signal?: AbortSignal) =>
      this.requestWithStream({ url: at(name), data }, onPiece, signal);
  }
}
