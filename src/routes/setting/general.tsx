/*
 * Shows the general settings as one list of rows, made of shared tables and of rows written here.
 * A choice in the list goes to storeChoice, while the language has a row that opens a PickerSheet
 * and hands the pick to selectLanguage. Which rows appear depends on the distribution channel and
 * on whether the user is signed in.
 */
import { useState } from "react";
import { cleanUpRows } from "@/components/settings/cleanUp";
import type { SettingsRow } from "@/components/settings/rows";
import { SettingsPage } from "@/components/settings/SettingsPage";
import { SettingsRows } from "@/components/settings/SettingsRows";
import { selectLanguage } from "@/components/settings/selectLanguage";
import { GeneralMenuConfig, GeneralSwitchConfig } from "@/components/settings/settingTables";
import { storeChoice } from "@/components/settings/storeChoice";
import { PickerSheet } from "@/components/sheets/PickerSheet";
import { i18n, useT } from "@/locales/i18n";
import { languages } from "@/locales/languages";
import { AppConfig } from "@/services/appConfig";
import { useManagerStore } from "@/stores/managerStore";

/**
 * Filtered once, when the module loads. The "lang" entry is dropped in each build, as the Language
 * row below covers it; "updateChannel" is dropped only if the channel is "play-store".
 */
const menus = GeneralMenuConfig.filter(
  ({ mode }) =>
    mode !== "lang" && (mode !== "updateChannel" || AppConfig.distributionChannel !== "play-store"),
);
/**
 * Modes of the switches that stay out of the list until isAuthed is true.
 */
const onlySignedIn = ["isAIAnalyzeTitle", "isDisableAI"];

export default function GeneralScreen() {
  const t = useT();
  const isAuthed = useManagerStore((state) => state.isAuthed);
  const [isPickingLanguage, setPickingLanguage] = useState(false);
  // The label doubles as a translation key. A language code that is not in the table shows as
  // "English".
  const language = languages.find(({ code }) => code === i18n.language)?.label ?? "English";

  const rows: SettingsRow[] = [
    ...menus,
    { title: "Language", value: t(language), onPress: () => setPickingLanguage(true) },
    { title: "Customize tab layout", href: "/tab-layout" },
    { title: "Customize floating button layout", href: "/sort-button" },
    { title: "Customize text menu", href: "/menu-layout" },
    ...cleanUpRows,
    ...GeneralSwitchConfig.filter(({ mode }) => isAuthed || !onlySignedIn.includes(mode)),
  ];
  return (
    <>
      <SettingsPage title="General settings">
        <SettingsRows rows={rows} onSelect={storeChoice} />
      </SettingsPage>
      {isPickingLanguage && (
        <PickerSheet
          title={t("Language")}
          rows={languages.map(({ code, label }) => ({ value: code, label: t(label) }))}
          current={i18n.language}
          onPick={selectLanguage}
          onClose={() => setPickingLanguage(false)}
        />
      )}
    </>
  );
}
