// Grok's speech. Each voice is offered once for every language; it has one speed.

import { bearer, type VoiceService } from "./voiceService";

/**
 * The keys are the names as shown; in lower case they are the ids that the service gets.
 */
const genders = { Eve: "female", Ara: "female", Rex: "male", Sal: "male", Leo: "male" };

/**
 * Each key serves twice, as the voice's locale and as the language sent with the text.
 */
const languages = {
  en: "English",
  "ar-EG": "Arabic (Egypt)",
  "ar-SA": "Arabic (Saudi Arabia)",
  "ar-AE": "Arabic (UAE)",
  bn: "Bengali",
  zh: "Chinese (Simplified)",
  fr: "French",
  de: "German",
  hi: "Hindi",
  id: "Indonesian",
  it: "Italian",
  ja: "Japanese",
  ko: "Korean",
  "pt-BR": "Portuguese (Brazil)",
  "pt-PT": "Portuguese (Portugal)",
  ru: "Russian",
  "es-MX": "Spanish (Mexico)",
  "es-ES": "Spanish (Spain)",
  tr: "Turkish",
  vi: "Vietnamese",
};

export const grok: VoiceService = {
  title: "Grok TTS",
  extension: "mp3",

  // Takes no speed from the utterance, so the request is the same at every speed.
  async speak({ text, config, send }) {
    const { bytes } = await send({
      url: "https://api.x.ai/v1/tts",
      headers: bearer(config),
      body: {
        text,
        voice_id: config.voiceId || "eve",
        language: config.language || "auto",
        output_format: { codec: "mp3", sample_rate: 24_000, bit_rate: 128_000 },
      },
    });
    return bytes;
  },

  // Five voices times twenty languages make 100 rows, grouped by voice: "Eve (English)" comes
  // first and "Leo (Vietnamese)" last.
  voices: () =>
    Object.entries(genders).flatMap(([shown, gender]) =>
      Object.entries(languages).map(([locale, language]) => {
        const name = shown.toLowerCase();
        // Rows of one voice share their name, so only `fields` tells them apart. Both settings are
        // needed, or `speak` falls back to its defaults.
        return {
          name,
          gender,
          locale,
          label: `${shown} (${language})`,
          fields: { voiceId: name, language: locale },
        };
      }),
    ),
};
