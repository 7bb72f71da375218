import { ConfigService } from "@/kit/settings/configService";
import { setting } from "@/kit/settings/setting";
import type { MenuRow } from "./rows";

/** The label of what is stored under a menu row's key; where nothing fits, the row's default. */
export function shownLabel({ mode, valueList, defaultValue }: MenuRow): string {
  const stored = ConfigService.getReaderConfig(mode) || ConfigService.getItem(mode) || "";
  const chosen = valueList.findLast(({ value }) => value === stored);
  return chosen?.label ?? defaultValue;
}

/** Another device may have stored what the row does not offer, such as a line height of 1.3: that is in force, too. */
export function withStoredChoice(menu: MenuRow): MenuRow {
  const stored = ConfigService.getReaderConfig(menu.mode);
  const isKnown = !stored || menu.valueList.some(({ value }) => value === stored);
  if (isKnown || setting(menu.mode) !== stored) return menu;
  return { ...menu, valueList: [...menu.valueList, { label: stored, value: stored, isOwnName: true }] };
}
