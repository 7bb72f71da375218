/*
 * Checks the menu tables against the values that the settings really hold. With nothing stored,
 * exactly one option of each menu has to match the setting, and `shownLabel` has to name it. The
 * second test stores values and relies on the size limit being the first reading menu.
 */
import { expect, it } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { readSetting, setting } from "@/kit/settings/setting";
import { TouchActionConfig } from "../customise/touchControlConfig";
import { OptionMenuList, PDFConvertOptionList } from "../options/optionTables";
import type { MenuRow } from "./rows";
import * as tables from "./settingTables";
import { shownLabel } from "./shownLabel";

const menus = [
  ...tables.AppearanceMenuConfig,
  ...tables.GeneralMenuConfig.filter(({ mode }) => mode !== "lang"),
  ...tables.ReadingMenuConfig,
  ...tables.WordLevelConfig,
  ...TouchActionConfig,
  ...OptionMenuList,
  ...PDFConvertOptionList,
];

it.each(menus)("offers for $title what holds while nothing is stored", (row) => {
  // `readSetting` converts the option's text as it does a stored one, so that both sides have the
  // setting's type.
  const held = row.valueList.filter(({ value }) => readSetting(row.mode, value) === setting(row.mode));
  expect(held.map(({ label }) => label)).toEqual([shownLabel(row)]);
});

it("shows the label of what is stored, and the default where nothing fits", () => {
  const limit = tables.ReadingMenuConfig[0] as MenuRow;
  const labelFor = (value: string) => {
    ConfigService.setReaderConfig(limit.mode, value);
    return shownLabel(limit);
  };
  // "0" is a valid choice and must not count as empty.
  expect([labelFor("0"), labelFor(""), labelFor("77")]).toEqual(["0MB", "300MB", "300MB"]);
});
