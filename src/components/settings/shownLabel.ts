import { ConfigService } from "@/kit/settings/configService";
import { readerSettings } from "@/kit/settings/readerSettings";
import { readSetting, setting } from "@/kit/settings/setting";
import type { MenuRow } from "./rows";

/** The label for a setting's current value. If the menu has no such option, the label for the default. */
export function shownLabel({ mode, valueList }: MenuRow): string {
  const labelOf = (held: unknown) => valueList.find(({ value }) => readSetting(mode, value) === held)?.label;
  return labelOf(setting(mode)) ?? labelOf(readerSettings[mode].defaultValue) ?? "";
}

/**
 * Adds the stored value to the menu if it is valid but not among the options, such as a line height of 1.3 from another
 * device.
 */
export function withStoredChoice(menu: MenuRow): MenuRow {
  const stored = ConfigService.getReaderConfig(menu.mode);
  const isKnown = !stored || menu.valueList.some(({ value }) => value === stored);
  if (isKnown || setting(menu.mode) !== stored) return menu;
  return { ...menu, valueList: [...menu.valueList, { label: stored, value: stored, isOwnName: true }] };
}
