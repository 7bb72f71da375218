// The fonts that the user has imported or downloaded, newest first.

import { useLocalSearchParams } from "expo-router";
import { useEffect } from "react";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { Button } from "../../base/Button";
import { EmptyGeneralPage } from "../../base/EmptyGeneralPage";
import { EntryCard } from "../../settings/EntryCard";
import { SettingsPage } from "../../settings/SettingsPage";
import { openConfirmSheet } from "../../sheets/sheetRequests";
import { askForSource } from "../askForSource";
import { doDeleteFont, fetchFonts, handleAddLocalFont } from "./ownFonts";
import { type FontPurpose, selectNewFont } from "./selectNewFont";

/**
 * Lists the stored fonts as cards and lets the user import or delete one. It draws from two parts
 * of the manager store: `fontList` gives the order and `customFonts` the records. Importing and
 * deleting change the config and then refetch both, which updates the list here.
 */
export function FontList() {
  const t = useT();
  const purpose = useLocalSearchParams<FontPurpose>();
  const keys = useManagerStore((state) => state.fontList);
  const records = useManagerStore((state) => state.customFonts);
  useEffect(fetchFonts, []);
  // A key without a record yields an empty array, which `flatMap` drops, so such a key shows no
  // card.
  const fonts = keys.flatMap((key) => records[key] ?? []);

  // `added` is undefined if the user picked nothing or the import failed; then no setting is
  // changed.
  const addLocal = async () => {
    const added = await handleAddLocalFont();
    if (added) await selectNewFont(added, purpose);
  };
  const remove = async (key: string) => {
    if (await openConfirmSheet(t("Confirm deletion"), "confirmDeleteFont")) await doDeleteFont(key);
  };
  return (
    <SettingsPage
      title="Font management"
      action={<Button label={t("Import")} onPress={() => askForSource("fonts", addLocal, purpose)} />}
    >
      {fonts.length === 0 && <EmptyGeneralPage title="No fonts installed yet" />}
      {fonts.map(({ label, value, type }) => (
        <EntryCard
          key={value}
          name={label || value}
          detail={type.toUpperCase()}
          onDelete={() => remove(value)}
        />
      ))}
    </SettingsPage>
  );
}
