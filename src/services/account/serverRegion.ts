// Which of the two sets of servers and websites serves this user.

import { getCalendars, getLocales } from "expo-localization";
import { buildSettings } from "@/kit/config/buildSettings";
import type { ServerRegion } from "@/kit/config/cloudConfig";
import { getWebsiteLang, getWebsiteUrl } from "@/kit/config/website";
import { ConfigService } from "@/kit/settings/configService";

const chineseTimeZones: readonly string[] = ["Asia/Shanghai", "Asia/Urumqi"];

interface Place {
  timeZone?: string | null;
  regionCode?: string | null;
  languageTag?: string;
}

export function getServerRegion(): ServerRegion {
  const chosen = ConfigService.getItem("serverRegion");
  if (chosen) return chosen === "china" ? "china" : "global";
  return regionOfPlace({ ...getLocales()[0], timeZone: getCalendars()[0]?.timeZone });
}

export function regionOfPlace({ timeZone, regionCode, languageTag }: Place): ServerRegion {
  const isChinese =
    chineseTimeZones.includes(timeZone ?? "") || regionCode === "CN" || !!languageTag?.includes("CN");
  return isChinese ? "china" : "global";
}

/** The makers' public server: updates, notices and reports. */
export function getPublicUrl(): string {
  return getServerRegion() === "china" ? buildSettings.publicCNUrl : buildSettings.publicUrl;
}

/** A page of the product's website, such as "/download", for this user. */
export const websitePage = (path: string): string =>
  getWebsiteUrl(getServerRegion()) + getWebsiteLang() + path;
