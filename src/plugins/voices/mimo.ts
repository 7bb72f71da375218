/*
 * Speaks text through a chat completion whose reply carries the sound as base64 within JSON. The
 * voices come from a fixed table, so listing them needs no request, and the first column of a
 * chosen row returns as `voiceName` when text is spoken.
 */
import { base64ToArrayBuffer } from "@/kit/util/base64";
import { textAt } from "@/kit/util/dig";
import type { VoiceService } from "./voiceService";

/**
 * The first column is sent to the service as it stands, so the Chinese names must not be romanized
 * there.
 */
const table = [
  ["mimo_default", "female", "zh-CN", "MiMo Default"],
  ["冰糖", "female", "zh-CN", "冰糖 (Bingtang) - Female"],
  ["茉莉", "female", "zh-CN", "茉莉 (Moli) - Female"],
  ["苏打", "male", "zh-CN", "苏打 (Suda) - Male"],
  ["白桦", "male", "zh-CN", "白桦 (Baihua)- Male"],
  ["Mia", "female", "en-US", "Mia - Female"],
  ["Chloe", "female", "en-US", "Chloe - Female"],
  ["Milo", "male", "en-US", "Milo - Male"],
  ["Dean", "male", "en-US", "Dean - Male"],
] as const;

export const mimo: VoiceService = {
  title: "MiMo TTS",
  extension: "mp3",

  // The text to speak goes in as the assistant's message. The speed is not used.
  async speak({ text, config, send }) {
    const { data } = await send({
      url: "https://api.xiaomimimo.com/v1/chat/completions",
      headers: { "api-key": config.apiKey ?? "" },
      body: {
        model: "mimo-v2.5-tts",
        messages: [{ role: "assistant", content: text }],
        audio: { format: "mp3", voice: config.voiceName || "mimo_default" },
      },
    });
    return new Uint8Array(base64ToArrayBuffer(textAt(data, "choices", 0, "message", "audio", "data")));
  },

  voices: () =>
    table.map(([name, gender, locale, shown]) => ({ name, gender, locale, label: `${shown} (${locale})` })),
};
