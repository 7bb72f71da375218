// Zhipu's GLM-TTS.

import { bearer, genderLabel, type VoiceService } from "./voiceService";

/**
 * Turns text into speech through the GLM-TTS endpoint and offers a fixed list of voices, whose
 * names are the values that speak sends as the voice.
 */
const table = [
  ["tongtong", "female", "彤彤 tongtong"],
  ["chuichui", "male", "锤锤 chuichui"],
  ["xiaochen", "male", "小陈 xiaochen"],
  ["jam", "male", "jam"],
  ["kazi", "female", "kazi"],
  ["douji", "male", "douji"],
  ["luodo", "male", "luodo"],
] as const;

/**
 * The extension has to agree with response_format in speak.
 */
export const zhipu: VoiceService = {
  title: "Zhipu TTS",
  extension: "wav",

  async speak({ text, speed, config, send }) {
    // An unset or empty voiceName falls back to tongtong, so a voice is named in each request.
    const { bytes } = await send({
      url: "https://open.bigmodel.cn/api/paas/v4/audio/speech",
      headers: bearer(config),
      body: {
        model: "glm-tts",
        input: text,
        voice: config.voiceName || "tongtong",
        response_format: "wav",
        speed,
      },
    });
    return bytes;
  },

  voices: () =>
    table.map(([name, gender, shown]) => ({
      name,
      gender,
      locale: "zh-CN",
      label: `${shown} (zh-CN) - ${genderLabel(gender)}`,
    })),
};
