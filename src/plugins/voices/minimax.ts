// MiniMax's speech, which comes as hexadecimal text.

import { hexToBytes } from "@noble/hashes/utils.js";
import { dig, listAt, textAt } from "@/kit/util/dig";
import { urlBelow } from "@/kit/util/serverAddress";
import { serviceAddresses } from "../serviceAddresses";
import { type ServiceAnswer, throwRefusal } from "../serviceHttp";
import { bearer, type VoiceService } from "./voiceService";

/** By how a voice's id begins. */
const locales = {
  English_: "en-US",
  "English ": "en-US",
  "Chinese (Mandarin)": "zh-CN",
  Mandarin_: "zh-CN",
  Cantonese: "zh-HK",
  Japanese_: "ja-JP",
  Korean_: "ko-KR",
  Spanish_: "es-ES",
  Portuguese_: "pt-BR",
  French_: "fr-FR",
  German_: "de-DE",
  Russian_: "ru-RU",
  Italian_: "it-IT",
  Dutch_: "nl-NL",
  Arabic_: "ar",
  Turkish_: "tr-TR",
  Ukrainian_: "uk-UA",
  Thai_: "th-TH",
  Polish_: "pl-PL",
  Romanian_: "ro-RO",
  Greek_: "el-GR",
  greek_: "el-GR",
  Czech_: "cs-CZ",
  czech_: "cs-CZ",
  Finnish_: "fi-FI",
  finnish_: "fi-FI",
  Hindi_: "hi-IN",
  hindi_: "hi-IN",
  Indonesian_: "id-ID",
  Vietnamese_: "vi-VN",
};

export const minimax: VoiceService = {
  title: "MiniMax TTS",
  extension: "mp3",

  // The speed is passed on as it is, with volume and pitch fixed. Asking for "hex" must match the
  // decoding below.
  async speak({ text, speed, config, send }) {
    const answer = await send({
      url: urlBelow(config.baseUrl || serviceAddresses.minimax, "/v1/t2a_v2"),
      headers: bearer(config),
      body: {
        model: config.model || "speech-02-hd",
        text,
        stream: false,
        voice_setting: {
          voice_id: config.voiceName || "English_expressive_narrator",
          speed,
          vol: 1,
          pitch: 0,
        },
        audio_setting: { sample_rate: 32_000, bitrate: 128_000, format: "mp3", channel: 1 },
        output_format: "hex",
      },
    });
    // `dataOf` goes first, so that a refusal is thrown before anything is decoded.
    return hexToBytes(textAt(dataOf(answer), "data", "audio"));
  },

  async voices({ config, send }) {
    const answer = await send({
      url: urlBelow(config.baseUrl || serviceAddresses.minimax, "/v1/get_voice"),
      headers: bearer(config),
      body: { voice_type: "all" },
    });
    const data = dataOf(answer);
    // The answer keeps its voices in three lists, which are joined in this order. A list that is
    // absent adds nothing, so an account without cloned voices still gets the others.
    return ["system_voice", "voice_cloning", "voice_generation"]
      .flatMap((kind) => listAt(data, kind))
      .map((row) => {
        // The id is what `speak` sends. The shown name may be missing, and the label then falls
        // back to the id.
        const [name, shown] = [textAt(row, "voice_id"), textAt(row, "voice_name")];
        return {
          name,
          gender: getGenderFromVoiceId(name, shown),
          locale: getLocaleFromVoiceId(name),
          label: shown || name,
        };
      });
  },
};

/** Errors such as a wrong key come with status 200. */
function dataOf({ data }: ServiceAnswer): unknown {
  // `Object` turns a missing "base_resp" into an empty object, so that an answer without one
  // passes with code 0 instead of failing here.
  const { status_code: code = 0, status_msg: message } = Object(dig(data, "base_resp"));
  if (code !== 0) throwRefusal(String(code), String(message));
  return data;
}

/**
 * The first matching beginning wins, and case counts, which is why some languages have two rows.
 * "Mandarin_Lady" gives "zh-CN"; an id that matches none, such as "a", gives "en-US".
 */
function getLocaleFromVoiceId(id: string): string {
  return Object.entries(locales).find(([prefix]) => id.startsWith(prefix))?.[1] ?? "en-US";
}

/** The service names none. Women first: "female" and "woman" hold the words for men. */
function getGenderFromVoiceId(id: string, name: string): string {
  // Id and name are searched together in lower case, so either can settle it: "Mandarin_Lady"
  // without a name is still found by "lady".
  const words = `${id} ${name}`.toLowerCase();
  if (/female|woman|girl|lady|queen|princess|heroine|sister|aunt|wife|hostess|narrator_f/.test(words))
    return "female";
  return /male|man|boy|king|prince|knight|butler|uncle|husband|narrator_m/.test(words) ? "male" : "unknown";
}
