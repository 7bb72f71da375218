// What a speech service's module is, and what several of them share.

import type { PluginConfig } from "@/kit/records/records";
import { dig } from "@/kit/util/dig";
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
