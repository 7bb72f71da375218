// What a speech service's module is, and what several of them share.

import type { PluginConfig } from "@/kit/records/records";
import { dig } from "@/kit/util/dig";
import { possibleAddresses } from "@/kit/util/serverAddress";
import type { HttpClient } from "../serviceHttp";

export interface Line {
  config: PluginConfig;
  /** Rejects for a status outside 200 to 299. */
  send: HttpClient;
}

export interface Utterance extends Line {
  text: string;
  /** 1 is normal. It lies within what the service takes. */
  speed: number;
}

export interface OfferedVoice {
  name: string;
  gender: string;
  locale: string;
  /** Follows the service's name in lists. */
  label: string;
  /** The settings that choose it; without them, its name as `voiceName`. */
  fields?: PluginConfig;
}

export interface VoiceService {
  /** Stands before each voice's label. */
  title: string;
  extension: "mp3" | "wav";
  speak: (utterance: Utterance) => Promise<Uint8Array>;
  voices: (line: Line) => OfferedVoice[] | Promise<OfferedVoice[]>;
}

/**
 * Where a service's path lies below an address as people type it: without `http://`, with a slash at its end, or with the
 * first steps of the path, as in "localhost:8880/v1/".
 */
export function urlBelow(typed: string, path: string): string {
  // A speech server in the own network hardly ever has a certificate.
  const address = possibleAddresses(typed).at(-1) ?? "";
  const steps = path.split("/");
  const typedSteps = steps.findLastIndex(
    (_, last) => last > 0 && address.endsWith(steps.slice(0, last + 1).join("/")),
  );
  return address + path.slice(typedSteps < 0 ? 0 : steps.slice(0, typedSteps + 1).join("/").length);
}

export const bearer = ({ apiKey = "" }: PluginConfig) => ({ Authorization: `Bearer ${apiKey}` });

export const genderLabel = (gender: string): string => (gender === "female" ? "Female" : "Male");

const entities: Record<string, string> = { "&": "amp", "<": "lt", ">": "gt", "'": "apos", '"': "quot" };
export const escapeXml = (text: string): string => text.replace(/[&<>'"]/g, (sign) => `&${entities[sign]};`);

/** The voices of a service's answer, which has to hold a list of them. */
export function voiceRows(data: unknown, ...path: string[]): unknown[] {
  const rows = dig(data, ...path);
  if (!Array.isArray(rows)) throw new Error("The answer holds no voices");
  return rows;
}
