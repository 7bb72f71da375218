// Tencent Cloud's machine translation.

import { dig, textAt } from "@/kit/util/dig";
import { authorizationOf, sha256Hex } from "@/kit/util/signing";
import { NO_KEY, throwRefusal } from "../serviceHttp";
import { type Translator, translationAt } from "./translator";

/**
 * The signature covers the method, path, content type, host and a hash of the body, so these have
 * to be settled before it is made.
 */
export const tencent: Translator = async ({ text, from, to, config, send }) => {
  const { secretId: id, secretKey } = config;
  if (!id || !secretKey) throw new Error(NO_KEY);
  const host = "tmt.tencentcloudapi.com";
  // Turned into a string once: the hash below is valid only for exactly this text, which is also
  // what is sent.
  const body = JSON.stringify({ SourceText: text, Source: from || "auto", Target: to || "zh", ProjectId: 0 });
  // One reading of the clock serves both the timestamp and the date in the scope, so they cannot
  // fall on different days around midnight.
  const now = new Date();
  const time = String(Math.floor(now.getTime() / 1_000));
  const type = { "Content-Type": "application/json; charset=utf-8" };
  const scope = [now.toISOString().slice(0, 10), "tmt", "tc3_request"];
  const Authorization = authorizationOf(
    { method: "POST", path: "/", headers: { ...type, host }, payloadHash: sha256Hex(body) },
    { algorithm: "TC3-HMAC-SHA256", id, secret: `TC3${secretKey}`, time, scope },
  );
  const { data } = await send({
    url: `https://${host}/`,
    body,
    headers: {
      ...type,
      Authorization,
      "X-TC-Action": "TextTranslate",
      "X-TC-Timestamp": time,
      "X-TC-Version": "2018-03-21",
      "X-TC-Region": config.region || "ap-beijing",
    },
  });
  // An error sits inside the reply, where its code says more than a missing translation would.
  const error = dig(data, "Response", "Error");
  if (error) throwRefusal(textAt(error, "Code"), textAt(error, "Message"));
  return translationAt(data, "Response", "TargetText");
};
