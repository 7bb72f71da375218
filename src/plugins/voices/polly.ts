// Amazon Polly, which takes SSML.

import { listAt, textAt } from "@/kit/util/dig";
import { awsRequest } from "../awsRequest";
import { escapeXml, type VoiceService, voiceRows } from "./voiceService";

export const polly: VoiceService = {
  title: "Amazon Polly",
  extension: "mp3",

  // The rate is a share of the normal speed: 1.25 gives 125% and 2 gives 200%. The text is
  // escaped, since a bare "&" would break the SSML.
  async speak({ text, speed, config, send }) {
    const content = {
      Engine: config.engine || "neural",
      OutputFormat: "mp3",
      Text: `<speak><prosody rate="${Math.round(speed * 100)}%">${escapeXml(text)}</prosody></speak>`,
      TextType: "ssml",
      VoiceId: config.voiceId || "Joanna",
    };
    const headers = { "Content-Type": "application/json" };
    // `awsRequest` builds the whole request from the settings, in place of a bearer header.
    return (await send(awsRequest("polly", config, { path: "/v1/speech", headers, content }))).bytes;
  },

  async voices({ config, send }) {
    const { data } = await send(
      awsRequest("polly", config, { path: "/v1/voices", query: { Engine: "neural" } }),
    );
    return voiceRows(data, "Voices").map((row) => {
      const [name, gender, locale] = [textAt(row, "Id"), textAt(row, "Gender"), textAt(row, "LanguageCode")];
      // A row that doesn't list "neural" is taken as "standard". The result goes into `fields`, so
      // that `speak` asks for an engine that suits the voice.
      const engine = listAt(row, "SupportedEngines").includes("neural") ? "neural" : "standard";
      return {
        name,
        gender: gender.toLowerCase(),
        locale,
        label: `${textAt(row, "Name")} (${locale}) - ${gender}`,
        fields: { voiceId: name, engine },
      };
    });
  },
};
