/*
 * Lists the rows of WordLevelConfig on a settings page and leaves what is selected to storeChoice,
 * without any state of its own.
 */
import { SettingsPage } from "@/components/settings/SettingsPage";
import { SettingsRows } from "@/components/settings/SettingsRows";
import { WordLevelConfig } from "@/components/settings/settingTables";
import { storeChoice } from "@/components/settings/storeChoice";

export default function WordLevelScreen() {
  return (
    <SettingsPage title="Set word definition level">
      <SettingsRows rows={WordLevelConfig} onSelect={storeChoice} />
    </SettingsPage>
  );
}
