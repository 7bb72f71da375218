// A language model of the user's, behind Ollama. Its codes are the languages' English names.

import { urlBelow } from "@/kit/util/serverAddress";
import { serviceAddresses } from "../serviceAddresses";
import { type Translator, translationAt } from "./translator";

export const ollama: Translator = async ({ text, to, config, send }) => {
  // Its chats have other addresses, which are often the ones at hand.
  const server = (config.url || serviceAddresses.ollama).replace(
    /\/(api\/chat|v1(\/chat\/completions)?)\/*$/,
    "",
  );
  const language = to === "en" || to === "Automatic" ? "English" : to;
  const prompt = `${text} \ntranslate the above sentence to ${language}, and only return the content translated. no explanation.`;
  // The model may have to be loaded first.
  const { data } = await send({
    url: urlBelow(server, "/api/generate"),
    body: { model: config.model || "llama3", prompt, stream: false },
    timeout: 180_000,
  });
  return translationAt(data, "response");
};
