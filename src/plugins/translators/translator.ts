// What a translation service's module is, and what several of them share.

import type { PluginConfig } from "@/kit/records/records";
import { textAt } from "@/kit/util/dig";
import { Refusal } from "@/kit/util/refusal";
import { percentEncode } from "@/kit/util/signing";
import { given, type HttpClient, throwRefusal } from "../serviceHttp";

export interface Translation {
  text: string;
  /** The service's own code; empty asks it to find out. */
  from: string;
  to: string;
  config: PluginConfig;
  /** Rejects for a status outside 200 to 299. */
  send: HttpClient;
}

/** Rejects when there is no translation. */
export type Translator = (asked: Translation) => Promise<string>;

/** For services that report errors as `errorCode` and `errorMsg`. */
export function throwCodedRefusal(data: unknown): void {
  const code = textAt(data, "errorCode");
  if (code && code !== "0") throwRefusal(code, textAt(data, "errorMsg"));
}

/** The translation of a reply, which has to hold one. */
export function translationAt(data: unknown, ...path: (string | number)[]): string {
  const text = textAt(data, ...path);
  if (!text) throw new Refusal("The answer holds no translation", 200, JSON.stringify(data));
  return text;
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
