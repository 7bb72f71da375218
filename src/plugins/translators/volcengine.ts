// Volcengine's machine translation.

import { dig, textAt } from "@/kit/util/dig";
import { urlBelow } from "@/kit/util/serverAddress";
import { authorizationOf, compactTime, sha256Hex } from "@/kit/util/signing";
import { serviceAddresses } from "../serviceAddresses";
import { NO_KEY, throwRefusal } from "../serviceHttp";
import { type Translator, translationAt } from "./translator";

/**
 * The order matters: the body is fixed first, then its hash and the time, then the headers, and
 * the signature last, as it covers all of these.
 */
export const volcengine: Translator = async ({ text, from, to, config, send }) => {
  const { accessKeyId: id, secretAccessKey: secret, sessionToken } = config;
  if (!id || !secret) throw new Error(NO_KEY);
  const url = urlBelow(config.host || serviceAddresses.volcengine, "/");
  const host = url.split("/")[2] ?? "";
  // Undefined leaves the field out of the JSON; both "auto" and "detect" are treated like an empty
  // source.
  const SourceLanguage = ["", "detect", "auto"].includes(from) ? undefined : from;
  const body = JSON.stringify({ TargetLanguage: to || "zh", TextList: [text], SourceLanguage });
  const [time, payloadHash] = [compactTime(new Date()), sha256Hex(body)];
  const query = { Action: "TranslateText", Version: "2020-06-01" };
  // A session token has to be among the headers before signing, because it is signed with them.
  const headers = {
    "Content-Type": "application/json",
    "X-Content-Sha256": payloadHash,
    "X-Date": time,
    ...(sessionToken && { "X-Security-Token": sessionToken }),
  };
  // The date is cut from the signed time itself, so the two always agree.
  const scope = [time.slice(0, 8), config.region || "cn-north-1", "translate", "request"];
  const Authorization = authorizationOf(
    { method: "POST", path: "/", query, headers: { ...headers, host }, payloadHash },
    { algorithm: "HMAC-SHA256", id, secret, time, scope },
  );
  const signed = { ...headers, Authorization };
  const { data } = await send({ url, query, headers: signed, body });
  // Looked at first, since an error can come with an empty translation, and its code would
  // otherwise be lost.
  const error = dig(data, "ResponseMetadata", "Error");
  if (error) throwRefusal(textAt(error, "Code"), textAt(error, "Message"));
  return translationAt(data, "TranslationList", 0, "Translation");
};
