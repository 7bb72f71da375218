import { ConfigService } from "@/kit/settings/configService";
import type { MenuRow } from "./rows";

/** The label of what is stored under a menu row's key; where nothing fits, the row's default. */
export function shownLabel({ mode, valueList, defaultValue }: MenuRow): string {
  const stored = ConfigService.getReaderConfig(mode) || ConfigService.getItem(mode) || "";
  const chosen = valueList.findLast(({ value }) => value === stored);
  return chosen?.label ?? defaultValue;
}
