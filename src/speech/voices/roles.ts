// The settings of reading with roles: which books, with which kind of voices, and who speaks each part.

import { ConfigService } from "@/kit/settings/configService";
import { setting } from "@/kit/settings/setting";
import { OFFICIAL_ENGINE, SYSTEM_ENGINE } from "../player/clipList";

export const roles = ["Narrator", "Male", "Female", "Child"] as const;
export type Role = (typeof roles)[number];

export const hasRoles = (bookKey: string): boolean =>
  ConfigService.getAllListConfig("multiRoleVoiceBooks").includes(bookKey);

export const roleEngine = (): string =>
  setting("multiRoleVoiceType") === SYSTEM_ENGINE ? SYSTEM_ENGINE : OFFICIAL_ENGINE;

export const storedRoleVoice = (role: Role): string => setting(`multiRole${role}Voice`);

export function storeRoleVoice(role: Role, voice: string, engine: string): void {
  ConfigService.setReaderConfig(`multiRole${role}Voice`, voice);
  ConfigService.setReaderConfig(`multiRole${role}Engine`, engine);
}
