// URLs of the product's website, composed as `getWebsiteUrl(region) + getWebsiteLang() + "/download"`.

import { ConfigService } from "../settings/configService";
import { buildSettings } from "./buildSettings";
import type { ServerRegion } from "./cloudConfig";

export const WEBSITE_URL = buildSettings.websiteUrl;
export const CN_WEBSITE_URL = buildSettings.websiteCNUrl;
export const WEBSITE_LANGS = ["zh", "en", "ja", "ko", "fr", "de", "es", "pt", "ru"] as const;

export function getWebsiteUrl(region: ServerRegion): string {
  return region === "china" ? CN_WEBSITE_URL : WEBSITE_URL;
}

/** The website's language version that matches the interface language best. */
export function getWebsiteLang(): string {
  const language = ConfigService.getReaderConfig("lang") || "en";
  return WEBSITE_LANGS.find((code) => language.startsWith(code)) ?? "en";
}
