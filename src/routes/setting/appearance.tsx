/*
 * Shows the appearance settings: the rows of AppearanceMenuConfig, two font rows added here, and
 * the picker for the app icon. The font's name comes from the store, which is asked to fetch its
 * fonts when the screen opens, while the visibility of the font sheet is local state.
 */
import { useEffect, useState } from "react";
import { AppIconPicker } from "@/components/settings/AppIconPicker";
import { selectAppearance } from "@/components/settings/appearance";
import type { SettingsRow } from "@/components/settings/rows";
import { SettingsPage } from "@/components/settings/SettingsPage";
import { SettingsRows } from "@/components/settings/SettingsRows";
import { SystemFontSheet } from "@/components/settings/SystemFontSheet";
import { AppearanceMenuConfig } from "@/components/settings/settingTables";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";

export default function AppearanceScreen() {
  const t = useT();
  const font = useManagerStore((state) => state.systemFont);
  const fontName = useManagerStore((state) => state.customFonts[font]?.label);
  const [isPickingFont, setPickingFont] = useState(false);
  useEffect(() => {
    const { fetchCustomFonts, fetchFontList } = useManagerStore.getState();
    fetchCustomFonts();
    fetchFontList();
  }, []);

  // For the system font, `||` skips an empty value as well as a missing one: a font "abc" without
  // a label shows as "abc", and no font at all as the translated "Default".
  const rows: SettingsRow[] = [
    ...AppearanceMenuConfig,
    { title: "System font", value: fontName || font || t("Default"), onPress: () => setPickingFont(true) },
    { title: "Font management", href: "/font-list" },
  ];
  return (
    <>
      <SettingsPage title="Appearance">
        <SettingsRows rows={rows} onSelect={selectAppearance} />
        <AppIconPicker />
      </SettingsPage>
      {isPickingFont && <SystemFontSheet onClose={() => setPickingFont(false)} />}
    </>
  );
}
