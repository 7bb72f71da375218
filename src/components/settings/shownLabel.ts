import { ConfigService } from "@/kit/settings/configService";
import { readerSettings } from "@/kit/settings/readerSettings";
import { readSetting, setting } from "@/kit/settings/setting";
import type { MenuRow } from "./rows";

/** The label of what holds under a menu row's key; where the row does not offer that, of the setting's default. */
export function shownLabel({ mode, valueList }: MenuRow): string {
  const labelOf = (held: unknown) => valueList.find(({ value }) => readSetting(mode, value) === held)?.label;
  return labelOf(setting(mode)) ?? labelOf(readerSettings[mode].standard) ?? "";
}

/** Another device may have stored what the row does not offer, such as a line height of 1.3: that is in force, too. */
export function withStoredChoice(menu: MenuRow): MenuRow {
  const stored = ConfigService.getReaderConfig(menu.mode);
  const isKnown = !stored || menu.valueList.some(({ value }) => value === stored);
  if (isKnown || setting(menu.mode) !== stored) return menu;
  return { ...menu, valueList: [...menu.valueList, { label: stored, value: stored, isOwnName: true }] };
}
