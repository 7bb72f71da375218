// Qwen's speech on DashScope, which answers with the address of the sound.

import { textAt } from "@/kit/util/dig";
import { urlBelow } from "@/kit/util/serverAddress";
import { serviceAddresses } from "../serviceAddresses";
import { bearer, genderLabel, type VoiceService } from "./voiceService";

/**
 * The first column is the id sent to the service; the last is shown in the label.
 */
const table = [
  ["Cherry", "female", "zh-CN", "芊悦"],
  ["Serena", "female", "zh-CN", "苏瑶"],
  ["Ethan", "male", "zh-CN", "晨煦"],
  ["Chelsie", "female", "zh-CN", "千雪"],
  ["Momo", "female", "zh-CN", "茉兔"],
  ["Vivian", "female", "zh-CN", "十三"],
  ["Moon", "male", "zh-CN", "月白"],
  ["Maia", "female", "zh-CN", "四月"],
  ["Kai", "male", "zh-CN", "凯"],
  ["Nofish", "male", "zh-CN", "不吃鱼"],
  ["Bella", "female", "zh-CN", "萌宝"],
  ["Jennifer", "female", "zh-CN", "詹妮弗"],
  ["Ryan", "male", "zh-CN", "甜茶"],
  ["Katerina", "female", "zh-CN", "卡捷琳娜"],
  ["Aiden", "male", "zh-CN", "艾登"],
  ["Neil", "male", "zh-CN", "阿闻"],
  ["Elias", "female", "zh-CN", "墨讲师"],
  ["Sunny", "female", "zh-SC", "四川-晴儿"],
  ["Dylan", "male", "zh-BJ", "北京-晓东"],
  ["Jada", "female", "zh-SH", "上海-阿珍"],
  ["Rocky", "male", "zh-YUE", "粤语-阿强"],
  ["Kiki", "female", "zh-YUE", "粤语-阿清"],
] as const;

export const qwen: VoiceService = {
  title: "Qwen TTS",
  extension: "wav",

  // Takes two requests: the first makes the sound and the second fetches it. The speech rate is
  // 500 times the change from normal, so 1.2 gives 100 and 2 gives 500. At normal speed it is 0,
  // which becomes undefined and is left out of the JSON.
  async speak({ text, speed, config, send }) {
    const { data } = await send({
      url: urlBelow(
        config.baseUrl || serviceAddresses.qwen,
        "/services/aigc/multimodal-generation/generation",
        "/api/v1",
      ),
      headers: { ...bearer(config), "X-DashScope-DataInspection": "enable" },
      body: {
        model: config.model || "qwen3-tts-flash",
        input: { text, voice: config.voiceName || "Cherry" },
        parameters: { stream: false, speech_rate: Math.round((speed - 1) * 500) || undefined },
      },
    });
    const url = textAt(data, "output", "audio", "url");
    // An answer without an address gives empty bytes, not an error.
    if (!url) return new Uint8Array();
    // Goes without the key, as the address comes from the answer and may lie on another host.
    return (await send({ url })).bytes;
  },

  // Voices marked "zh-CN" are labelled "zh-CN/en", but their locale stays "zh-CN". "Kiki" becomes
  // "粤语-阿清 Kiki (zh-YUE) - Female".
  voices: () =>
    table.map(([name, gender, locale, shown]) => ({
      name,
      gender,
      locale,
      label: `${shown} ${name} (${locale === "zh-CN" ? "zh-CN/en" : locale}) - ${genderLabel(gender)}`,
    })),
};
