/*
 * Translates through a form whose fields are signed with a key that is itself never sent: the
 * fields are gathered, hashed together with the key, and posted with the hash.
 */
import { md5 } from "@noble/hashes/legacy.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";
import { canonicalQuery } from "@/kit/util/signing";
import { NO_KEY } from "../serviceHttp";
import { formOf, optional, type Translator, throwCodedRefusal, translationAt } from "./translator";

export const niutrans: Translator = async ({ text, from, to, config, send }) => {
  const { apiKey, appId } = config;
  if (!apiKey || !appId) throw new Error(NO_KEY);
  const fields = {
    from: from || "auto",
    to: to || "zh",
    srcText: text,
    appId,
    timestamp: String(Date.now()),
    ...optional(config, "termLibraryId", "memoryLibraryId"),
  };
  // Empty fields are left out, and the values stay unencoded, which is what the second argument is
  // for.
  const signed = canonicalQuery(
    { ...optional(fields, ...Object.keys(fields)), apikey: apiKey },
    (plain) => plain,
  );
  const authStr = bytesToHex(md5(utf8ToBytes(signed)));
  const form = formOf({ ...fields, authStr });
  const { data } = await send({ url: "https://api.niutrans.com/v2/text/translate", ...form });
  // Has to come before the translation is read, or the service's own code would be lost behind a
  // missing translation.
  throwCodedRefusal(data);
  return translationAt(data, "tgtText");
};
