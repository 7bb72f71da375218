// The settings page for reading. It can be opened from the settings tab and from an open book.

import { useState } from "react";
import { ConfigService } from "@/kit/settings/configService";
import { readerSettings, type SwitchKey } from "@/kit/settings/readerSettings";
import { isOn } from "@/kit/settings/setting";
import { HighlightMenu } from "../notes/HighlightMenu";
import { PickerSheet } from "../sheets/PickerSheet";
import { type SettingsRow, switchRow } from "./rows";
import { SettingsPage } from "./SettingsPage";
import { SettingsRows } from "./SettingsRows";
import { ReadingMenuConfig, ReadingSwitchConfig } from "./settingTables";
import { storeChoice } from "./storeChoice";
import { translationTargetPicker } from "./translationTarget";

/**
 * Puts the quick highlight switch at the end of the first list, so that the style menu it reveals
 * appears directly below it and above the remaining switches.
 */
export function ReadingOption() {
  // A copy of the stored switch, needed because `isOn` is read only once here; `switchQuick` keeps
  // it current, so the style menu appears and disappears at once.
  const [isQuick, setQuick] = useState(() => isOn("isQuickHighlight"));
  const [isPicking, setPicking] = useState(false);
  // Splits the picker in two: `target` holds the fields of the row, and `sheet` the props of the
  // `PickerSheet` which that row opens.
  const { sheet, ...target } = translationTargetPicker();

  const rows: SettingsRow[] = [
    ...ReadingMenuConfig,
    { title: "Customize touch area and function", href: "/custom-touch" },
    { title: "Set word definition level", href: "/word-level" },
    { ...target, onPress: () => setPicking(true) },
    { title: "Select TTS voice", href: "/voice-list" },
    { title: "TXT parser management", href: "/txt-parser" },
    { title: "Text rules management", href: "/text-rules" },
    switchRow(
      "isQuickHighlight",
      "Quick highlight mode",
      "Quick highlight mode allow you to quickly highlight text with pre-selected highlight style",
    ),
  ];
  // Turning the mode on stores the default style, and turning it off stores an empty one. A style
  // picked earlier is therefore not restored when the mode is turned on again.
  const switchQuick = (_: SwitchKey, value: "yes" | "no") => {
    setQuick(value === "yes");
    const style = value === "yes" ? readerSettings.quickHighlightStyle.defaultValue : "";
    ConfigService.setReaderConfig("quickHighlightStyle", style);
  };

  // `switchQuick` is given to the first list only, so the switches of the second cannot alter the
  // highlight style. The picker is mounted just while it is open, beside the page and not within
  // it.
  return (
    <>
      <SettingsPage title="Reading options">
        <SettingsRows rows={rows} onSelect={storeChoice} onSwitch={switchQuick} />
        {isQuick && <HighlightMenu title="Quick highlight style" />}
        <SettingsRows rows={ReadingSwitchConfig} />
      </SettingsPage>
      {isPicking && <PickerSheet {...sheet} onClose={() => setPicking(false)} />}
    </>
  );
}
