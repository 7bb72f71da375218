// OpenAI's speech, and every server that speaks its protocol.

import { urlBelow } from "@/kit/util/serverAddress";
import { serviceAddresses } from "../serviceAddresses";
import { bearer, type VoiceService } from "./voiceService";

/**
 * The keys are sent as voice ids and double as labels, so renaming one changes the request.
 */
const genders = {
  alloy: "female",
  ash: "male",
  ballad: "male",
  coral: "female",
  echo: "male",
  fable: "male",
  nova: "female",
  onyx: "male",
  sage: "female",
  shimmer: "female",
  verse: "male",
  marin: "female",
  cedar: "male",
};

export const openai: VoiceService = {
  title: "OpenAI TTS",
  extension: "mp3",

  // A base address from the settings replaces the default, which lets the same body go to another
  // server. The key then goes there too.
  async speak({ text, speed, config, send }) {
    const { bytes } = await send({
      url: urlBelow(config.baseUrl || serviceAddresses.openai, "/v1/audio/speech"),
      headers: bearer(config),
      body: {
        model: config.model || "gpt-4o-mini-tts",
        input: text,
        voice: config.voiceName || "coral",
        speed,
        response_format: "mp3",
      },
    });
    return bytes;
  },

  // Needs no request, so the list is the same whatever server is set.
  voices: () =>
    Object.entries(genders).map(([name, gender]) => ({ name, gender, locale: "en", label: name })),
};
