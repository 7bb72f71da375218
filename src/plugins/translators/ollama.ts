// A language model of the user's, behind Ollama. Its codes are the languages' English names.

import { textAt } from "@/kit/util/dig";
import { serviceAddresses } from "../serviceAddresses";
import { FAILED, type Translator } from "./translator";

export const ollama: Translator = async ({ text, to, config, send }) => {
  const { url = serviceAddresses.ollama } = config;
  if (!url) return FAILED;
  const language = to === "en" || to === "Automatic" ? "English" : to;
  const prompt = `${text} \ntranslate the above sentence to ${language}, and only return the content translated. no explanation.`;
  // The model may have to be loaded first.
  const { status, data } = await send({
    url,
    body: { model: config.model || "llama3", prompt, stream: false },
    timeout: 180_000,
  });
  return status === 200 ? textAt(data, "response") : FAILED;
};
