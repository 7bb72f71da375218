// What a translation service's module is, and what several of them share.

import type { PluginConfig } from "@/kit/records/records";
import { textAt } from "@/kit/util/dig";
import { maskSecrets } from "@/kit/util/maskSecrets";
import { Refusal } from "@/kit/util/refusal";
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

/** Rejects when there is no translation. */
export type Translator = (asked: Translation) => Promise<string>;

/** A text key, for services whose credentials are incomplete. */
export const NO_KEY = "{{name}} needs a key on this device. Please enter it in the settings.";

/** Some services report errors with status 200 and a code of their own. */
export function throwRefusal(code: string, message: string): never {
  throw new Refusal(maskSecrets(message), code);
}

/** For services that report errors as `errorCode` and `errorMsg`. */
export function throwCodedRefusal(data: unknown): void {
  const code = textAt(data, "errorCode");
  if (code && code !== "0") throwRefusal(code, textAt(data, "errorMsg"));
}

/** The translation of a reply, which has to hold one. */
export function translationAt(data: unknown, ...path: (string | number)[]): string {
  const text = textAt(data, ...path);
  if (!text) throw new Error("The answer holds no translation");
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
