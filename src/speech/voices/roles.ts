// The settings of multi-role speech: the books that use it, the kind of voices, and the voice of each role.

import { ConfigService } from "@/kit/settings/configService";
import { setting } from "@/kit/settings/setting";
import { useReaderStore } from "@/stores/readerStore";
import { OFFICIAL_ENGINE, SYSTEM_ENGINE } from "../player/clipList";
import type { Voice } from "./voiceLists";

export const roles = ["Narrator", "Male", "Female", "Child"] as const;
export type Role = (typeof roles)[number];

export const hasRoles = (bookKey: string): boolean =>
  ConfigService.getAllListConfig("multiRoleVoiceBooks").includes(bookKey);

export const roleEngine = (): string =>
  setting("multiRoleVoiceType") === SYSTEM_ENGINE ? SYSTEM_ENGINE : OFFICIAL_ENGINE;

export const storedRoleVoice = (role: Role): string => setting(`multiRole${role}Voice`);

export interface Speaker {
  voice: string;
  /** 1 is the voice's normal pitch. */
  pitch: number;
}

/** Used when two roles get the same voice automatically, to tell them apart. */
const pitches: Record<Role, number> = { Narrator: 1, Male: 0.75, Female: 1.25, Child: 1.6 };

/**
 * Assigns a voice to each role: the user's choice, else a matching voice in the narrator's language. Returns null if
 * there is no narrator's voice. `voices` are the available ones; a stored choice may be missing there and is checked by
 * `isValid`.
 */
export function castRoles(
  voices: readonly Voice[],
  isValid: (voice: string) => boolean,
): ReadonlyMap<Role, Speaker> | null {
  const { speechEngine, speechVoice, speechLanguage } = useReaderStore.getState();
  const chosen = (role: Role) => (isValid(storedRoleVoice(role)) ? storedRoleVoice(role) : "");
  const base = speechEngine === roleEngine() && isValid(speechVoice) ? speechVoice : "";
  const narrator = chosen("Narrator") || base;
  if (!narrator && roleEngine() !== SYSTEM_ENGINE) return null;
  const language = voices.find(({ identifier }) => identifier === narrator)?.language ?? speechLanguage;
  const taken = new Set<string>();
  return new Map(
    roles.map((role) => {
      const gender = role === "Male" ? "male" : "female";
      const suitable = voices.filter((voice) => voice.language === language && voice.gender === gender);
      const other = suitable.find(({ identifier }) => !taken.has(identifier)) ?? suitable[0];
      const usual = role === "Narrator" ? narrator : (other?.identifier ?? narrator);
      const voice = chosen(role) || usual;
      const pitch = !chosen(role) && taken.has(voice) ? pitches[role] : 1;
      taken.add(voice);
      return [role, { voice, pitch }];
    }),
  );
}

export function storeRoleVoice(role: Role, voice: string, engine: string): void {
  ConfigService.setReaderConfig(`multiRole${role}Voice`, voice);
  ConfigService.setReaderConfig(`multiRole${role}Engine`, engine);
}
