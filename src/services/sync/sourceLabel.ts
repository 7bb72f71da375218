import { ConfigService } from "@/kit/settings/configService";
import { labelOfSource } from "@/kit/sync/syncOptions";
import { i18n } from "@/locales/i18n";

/** The default data source's kind; empty if there is none. */
export const currentSource = (): string => ConfigService.getItem("defaultSyncOption") ?? "";

/** What a kind of data source is called in the user's language; empty for an unknown kind. */
export function sourceLabel(source = currentSource()): string {
  const label = labelOfSource(source);
  return label ? i18n.t(label) : "";
}
