// Azure Speech, which takes SSML.

import type { PluginConfig } from "@/kit/records/records";
import { textAt } from "@/kit/util/dig";
import { escapeXml, type VoiceService, voiceRows } from "./voiceService";

/**
 * Both the speech and the voice list hang below this address, so a key is used in one region for
 * both.
 */
const baseOf = ({ region }: PluginConfig) =>
  `https://${region || "eastus"}.tts.speech.microsoft.com/cognitiveservices`;
const keyOf = ({ apiKey = "" }: PluginConfig) => ({ "Ocp-Apim-Subscription-Key": apiKey });

export const azure: VoiceService = {
  title: "Microsoft Azure",
  extension: "mp3",

  async speak({ text, speed, config, send }) {
    // Escaped because it lands inside a quoted attribute, where a quote sign would end the value.
    const voice = escapeXml(config.voiceName || "en-US-AvaMultilingualNeural");
    // The rate is a change from normal, not a share of it: speed 1.25 gives 25%, 1 gives 0% and
    // 0.5 gives -50%.
    const prosody = `<prosody rate='${Math.round((speed - 1) * 100)}%'>${escapeXml(text)}</prosody>`;
    const { bytes } = await send({
      url: `${baseOf(config)}/v1`,
      headers: {
        ...keyOf(config),
        "Content-Type": "application/ssml+xml",
        "X-Microsoft-OutputFormat": "audio-16khz-128kbitrate-mono-mp3",
        "User-Agent": "veldo-reader",
      },
      body: `<speak version='1.0' xml:lang='en-US'><voice name='${voice}'>${prosody}</voice></speak>`,
    });
    return bytes;
  },

  async voices({ config, send }) {
    const { data } = await send({ url: `${baseOf(config)}/voices/list`, headers: keyOf(config) });
    // No path is passed, so the answer itself has to be the list.
    return voiceRows(data).map((row) => {
      // The label keeps the gender as the service writes it, while the record takes it in lower
      // case.
      const [gender, locale] = [textAt(row, "Gender"), textAt(row, "Locale")];
      return {
        name: textAt(row, "ShortName"),
        gender: gender.toLowerCase(),
        locale,
        label: `${textAt(row, "LocalName")} (${locale}) - ${gender}`,
      };
    });
  },
};
