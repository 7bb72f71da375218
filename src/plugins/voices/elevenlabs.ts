// ElevenLabs. Of its voices the first hundred are offered.

import { textAt } from "@/kit/util/dig";
import { percentEncode } from "@/kit/util/signing";
import { type VoiceService, voiceRows } from "./voiceService";

const HOST = "https://api.elevenlabs.io";

export const elevenlabs: VoiceService = {
  title: "ElevenLabs",
  extension: "mp3",

  // The voice is part of the path, hence the encoding; a slash in an id would otherwise change the
  // address. The sound's format goes in the query, not in the body.
  async speak({ text, speed, config, send }) {
    const { bytes } = await send({
      url: `${HOST}/v1/text-to-speech/${percentEncode(config.voiceId || "JBFqnCBsd6RMkjVDRZzb")}`,
      query: { output_format: "mp3_44100_128" },
      headers: { "xi-api-key": config.apiKey ?? "" },
      body: { text, model_id: config.modelId || "eleven_multilingual_v2", voice_settings: { speed } },
    });
    return bytes;
  },

  async voices({ config, send }) {
    const { data } = await send({
      url: `${HOST}/v2/voices`,
      query: { page_size: "100" },
      headers: { "xi-api-key": config.apiKey ?? "" },
    });
    return voiceRows(data, "voices").map((row) => {
      // The id serves as the name, since names shown to people need not differ. It is repeated in
      // `fields` because `speak` reads `voiceId`.
      const name = textAt(row, "voice_id");
      // With neither source the locale is empty, and the label then goes without its brackets.
      const locale = textAt(row, "labels", "language") || textAt(row, "verified_languages", 0, "locale");
      return {
        name,
        gender: textAt(row, "labels", "gender").toLowerCase() || "unknown",
        locale,
        label: `${textAt(row, "name")}${locale && ` (${locale})`}`,
        fields: { voiceId: name },
      };
    });
  },
};
