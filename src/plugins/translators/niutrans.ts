import { md5 } from "@noble/hashes/legacy.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";
import { textAt } from "@/kit/util/dig";
import { canonicalQuery } from "@/kit/util/signing";
import { getPluginRequestError } from "../serviceHttp";
import { codedFailure, FAILED, formOf, optional, type Translator } from "./translator";

export const niutrans: Translator = async ({ text, from, to, config, send }) => {
  const { apiKey, appId } = config;
  if (!apiKey || !appId) return "Missing NiuTrans apiKey or appId";
  const fields = {
    from: from || "auto",
    to: to || "zh",
    srcText: text,
    appId,
    timestamp: String(Date.now()),
    ...optional(config, "termLibraryId", "memoryLibraryId"),
  };
  const signed = canonicalQuery(
    { ...optional(fields, ...Object.keys(fields)), apikey: apiKey },
    (plain) => plain,
  );
  const authStr = bytesToHex(md5(utf8ToBytes(signed)));
  return send({ url: "https://api.niutrans.com/v2/text/translate", ...formOf({ ...fields, authStr }) }).then(
    ({ data }) => codedFailure(data) || textAt(data, "tgtText") || textAt(data, "errorMsg") || FAILED,
    getPluginRequestError,
  );
};
