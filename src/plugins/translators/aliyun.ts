// Alibaba Cloud's machine translation.

import { hmac } from "@noble/hashes/hmac.js";
import { sha1 } from "@noble/hashes/legacy.js";
import { utf8ToBytes } from "@noble/hashes/utils.js";
import { arrayBufferToBase64 } from "@/kit/util/base64";
import { textAt } from "@/kit/util/dig";
import { canonicalQuery, percentEncode, randomUuid } from "@/kit/util/signing";
import { endpointOf } from "../serviceAddresses";
import { NO_KEY, throwRefusal } from "../serviceHttp";
import { formOf, type Translator, translationAt } from "./translator";

/**
 * Rejects before any request when either half of the key pair is empty. After that, a refusal
 * inside the reply and a reply without a translation both reject too.
 */
export const aliyun: Translator = async ({ text, from, to, config, send }) => {
  const { accessKeyId, accessKeySecret, context } = config;
  if (!accessKeyId || !accessKeySecret) throw new Error(NO_KEY);
  // The fields are built once because the nonce and the time that are signed must be the ones
  // sent. The replacement cuts the fraction of a second, so "03:04:05.999Z" becomes "03:04:05Z".
  // An empty context adds no field.
  const fields = {
    AccessKeyId: accessKeyId,
    Action: "TranslateGeneral",
    Format: "JSON",
    FormatType: config.formatType || "text",
    RegionId: config.regionId || "cn-hangzhou",
    Scene: "general",
    SignatureMethod: "HMAC-SHA1",
    SignatureNonce: randomUuid(),
    SignatureVersion: "1.0",
    SourceLanguage: from || "auto",
    SourceText: text,
    TargetLanguage: to || "zh",
    Timestamp: new Date().toISOString().replace(/\.\d+/, ""),
    Version: "2018-10-12",
    ...(context && { Context: context }),
  };
  // The joined query is encoded a second time as a whole: a space, first "%20", ends up as
  // "%2520". The "%2F" is the path "/".
  const toSign = `POST&%2F&${percentEncode(canonicalQuery(fields))}`;
  // The "&" belongs to the HMAC key and has to follow the secret.
  const Signature = arrayBufferToBase64(hmac(sha1, utf8ToBytes(`${accessKeySecret}&`), utf8ToBytes(toSign)));
  const form = formOf({ ...fields, Signature });
  const { data } = await send({
    url: endpointOf("aliyun", config.endpoint),
    ...form,
  });
  const code = textAt(data, "Code");
  // A word such as "Throttling" turns into NaN, which differs from 200, so it is refused like any
  // other number.
  if (code && Number(code) !== 200) throwRefusal(code, textAt(data, "Message"));
  return translationAt(data, "Data", "Translated");
};
