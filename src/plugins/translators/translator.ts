// What a translation service's module is, and what several of them share.

import type { PluginConfig } from "@/kit/records/records";
import { textAt } from "@/kit/util/dig";
import { percentEncode } from "@/kit/util/signing";
import { given, type HttpClient } from "../serviceHttp";

export interface Translation {
  text: string;
  /** The service's own code; empty asks it to find out. */
  from: string;
  to: string;
  config: PluginConfig;
  /** Rejects for a status outside 200 to 299. */
  send: HttpClient;
}

/** Answers the translation, or one line that the sheet shows in its place; or rejects. */
export type Translator = (asked: Translation) => Promise<string>;

export const FAILED = "Error happened";

/** Of a failure that a service tells inside a good reply. */
export const failureLine = (code: string, message: string): string =>
  `${code}: ${message || "Request failed"}`;

/** The line for services that tell one by `errorCode` and `errorMsg`; empty when they tell none. */
export function codedFailure(data: unknown): string {
  const code = textAt(data, "errorCode");
  return code && code !== "0" ? failureLine(code, textAt(data, "errorMsg")) : "";
}

export function formOf(fields: Record<string, string | undefined>, charset = "") {
  const encode = (text: string) =>
    percentEncode(text).replaceAll("%20", "+").replaceAll("%2A", "*").replaceAll("~", "%7E");
  return {
    body: given(fields)
      .map((pair) => pair.map(encode).join("="))
      .join("&"),
    headers: { "Content-Type": `application/x-www-form-urlencoded${charset}` },
  };
}

/** Those of the named settings that are not empty. */
export function optional(config: PluginConfig, ...names: string[]): Record<string, string> {
  return Object.fromEntries(names.flatMap((name) => (config[name] ? [[name, config[name]]] : [])));
}
