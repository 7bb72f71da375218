// Baidu's two services: the general one, whose requests are signed, and the large model.

import { md5 } from "@noble/hashes/legacy.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";
import { textAt } from "@/kit/util/dig";
import { type ServiceAnswer, throwRefusal } from "../serviceHttp";
import { type Translator, translationAt } from "./translator";

const HOST = "https://fanyi-api.baidu.com";

/**
 * Missing settings become empty strings, so the word "undefined" never gets into the hash, and it
 * is left to the service to refuse them.
 */
export const baiduGeneral: Translator = async ({ text, from, to, config, send }) => {
  const { appId = "", secretKey = "" } = config;
  const salt = String(Date.now());
  // The hash takes the plain text, not its encoded form, and joins the four parts in this order
  // with nothing between them. The query must then carry the same text and salt.
  const sign = bytesToHex(md5(utf8ToBytes(appId + text + salt + secretKey)));
  const query = { q: text, from: from || "auto", to: to || "zh", appid: appId, salt, sign };
  return translationIn(await send({ url: `${HOST}/api/trans/vip/translate`, query }));
};

/**
 * Here the key travels in a header, so there is neither salt nor sign.
 */
export const baiduLlm: Translator = async ({ text, from, to, config, send }) =>
  translationIn(
    await send({
      url: `${HOST}/ait/api/aiTextTranslate`,
      headers: { Authorization: `Bearer ${config.apiKey ?? ""}` },
      body: { appid: config.appId, from: from || "auto", to: to || "zh", q: text },
    }),
  );

/** Errors such as a wrong key come with status 200. */
function translationIn({ data }: ServiceAnswer): string {
  const code = textAt(data, "error_code");
  // A code counts only where no translation came with it.
  if (code && !textAt(data, "trans_result", 0, "dst")) throwRefusal(code, textAt(data, "error_msg"));
  return translationAt(data, "trans_result", 0, "dst");
}
