// Volcengine's Doubao voices, which come as lines of JSON with a piece of the sound each.

import { concatBytes } from "@noble/hashes/utils.js";
import { base64ToArrayBuffer } from "@/kit/util/base64";
import { dig, textAt } from "@/kit/util/dig";
import { parseJson } from "@/kit/util/json";
import { NO_KEY, throwRefusal } from "../serviceHttp";
import type { VoiceService } from "./voiceService";
import VolcengineVoiceList from "./volcengineVoices.json";

/**
 * A line with this code is no refusal and adds no sound.
 */
const END = 20_000_000;

export const volcengine: VoiceService = {
  title: "Volcengine TTS",
  extension: "mp3",

  async speak({ text, speed, config, send }) {
    // Refuses before any request is made.
    if (!config.apiKey) throw new Error(NO_KEY);
    // The change from normal in percent: 1.5 gives 50 and 2 gives 100. At normal speed the 0
    // becomes undefined, which JSON leaves out.
    const speech_rate = Math.round((speed - 1) * 100) || undefined;
    const answer = await send({
      url: "https://openspeech.bytedance.com/api/v3/tts/unidirectional",
      headers: { "X-Api-Key": config.apiKey, "X-Api-Resource-Id": config.resourceId || "seed-tts-2.0" },
      body: {
        req_params: {
          text,
          speaker: config.voiceName || "zh_female_vv_uranus_bigtts",
          audio_params: { format: "mp3", sample_rate: 24_000, speech_rate },
        },
      },
    });
    return parseChunkedResponse(answer.text);
  },

  voices: () =>
    Object.entries(VolcengineVoiceList).map(([name, shown]) => {
      // "zh_female_vv_uranus_bigtts" gives "zh" and "female". A name without this pattern gets an
      // empty gender and "zh-CN".
      const [, language, gender = ""] = /(zh|en)_(female|male)_/.exec(name) ?? [];
      const locale = language === "en" ? "en-US" : "zh-CN";
      return { name, gender, locale, label: `${shown} (${locale})` };
    }),
};

/**
 * Joins the pieces in the order of their lines. A refusal on any line throws, so no partial sound
 * is returned.
 */
function parseChunkedResponse(text: string): Uint8Array {
  const pieces = text
    .split("\n")
    .map(parseJson)
    .map((line) => {
      // Blank lines and noise have no code; they count as 0 and add no bytes.
      const code = dig(line, "code") ?? 0;
      if (code !== 0 && code !== END) throwRefusal(String(code), textAt(line, "message"));
      // Each piece is base64 of its own, possibly padded, so it is decoded before joining.
      return new Uint8Array(base64ToArrayBuffer(code === 0 ? textAt(line, "data") : ""));
    });
  return concatBytes(...pieces);
}
