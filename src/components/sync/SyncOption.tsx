// The settings page for syncing: data sources, maintenance, schedule and switches.

import { useEffect, useState } from "react";
import { ConfigService } from "@/kit/settings/configService";
import type { SettingKey, SwitchKey } from "@/kit/settings/readerSettings";
import { isOn } from "@/kit/settings/setting";
import { ScheduledSyncOptions } from "@/kit/sync/syncOptions";
import { i18n, useT } from "@/locales/i18n";
import { isMergeRefused } from "@/services/sync/mergeConsent";
import { sourceLabel } from "@/services/sync/sourceLabel";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { requestSync } from "@/stores/requestSync";
import { useDriveReturn } from "../account/useAuthReturn";
import { useProviderHint } from "../account/useProviderHint";
import { Button } from "../base/Button";
import type { LinkRow, MenuRow, SettingsRow } from "../settings/rows";
import { SettingsPage } from "../settings/SettingsPage";
import { SettingsRows } from "../settings/SettingsRows";
import { SyncSwitchConfig } from "../settings/settingTables";
import { ConfirmSheet } from "../sheets/ConfirmSheet";
import { bindWithCode, enterToken, fetchSources, requireSignIn } from "./binding";
import { clearInvalidFiles, downloadAllBooks, resetSyncRecords, resyncAllCovers } from "./maintenance";
import { askToMerge, mergeTexts } from "./mergeQuestion";
import {
  addSource,
  chooseDefault,
  handleDefault,
  removeSource,
  settingsHost,
  switchVeldoSync,
} from "./sourceActions";

/**
 * Builds the settings page from two groups of rows, one with actions and the schedule, the other
 * with switches, and passes their events to shared actions. The default source is read from the
 * manager store, so a change made by those actions reaches the page through it. Local state holds
 * just the source that awaits the data loss warning and a counter used as the key of the switches.
 * A drive bound from this page, by code or by token, goes through `settingsHost`.
 */
const maintenanceRows: readonly LinkRow[] = [
  {
    title: "Clear invalid books and covers in the data source",
    subtitle:
      "Some books or covers in the data source may not belong to your library. You can clear these files to free up space",
    onPress: clearInvalidFiles,
  },
  {
    title: "Resync all covers",
    subtitle: "Resync covers will download the missing covers from the data source to this device",
    onPress: resyncAllCovers,
  },
  {
    title: "Reset sync records",
    subtitle:
      "Data in other devices is messed up, but the data in this device is normal. You can reset the sync record in this device, delete the VeldoReader/config folder in the data source(Turn off Veldo Sync if necessary), and sync again. This should resolve the issue",
    onPress: resetSyncRecords,
  },
];

export function SyncOption() {
  const t = useT();
  const lackOf = useProviderHint();
  const source = useManagerStore((state) => state.defaultSyncOption);
  // While a source is kept here, the warning sheet is shown. Closing the sheet only clears it; the
  // default changes through `onConfirm` alone.
  const [riskySource, setRiskySource] = useState("");
  // Remounts the switches, so that they read their settings again if the server has rejected a change.
  const [answers, setAnswers] = useState(0);
  // Loads the sources and the default into the store when the page mounts; the empty list keeps
  // this from running after every render.
  useEffect(fetchSources, []);
  useDriveReturn(settingsHost.screen, (drive, code) => bindWithCode(settingsHost, drive, code));

  // Without a choice, nothing happens. A risky choice is only remembered, and `handleDefault` runs
  // later from the sheet; other choices are applied at once.
  const pickDefault = async () => {
    const choice = await chooseDefault();
    if (choice?.isRisky) setRiskySource(choice.source);
    else if (choice) await handleDefault(choice.source);
  };
  const onSwitch = async (mode: SwitchKey, value: "yes" | "no") => {
    if (mode === "autoOffline" && value === "yes") await downloadAllBooks();
    // The rest concerns Veldo Sync. Other switches stop here, including `autoOffline` after its
    // download has ended.
    if (mode !== "isEnableVeldoSync") return;
    await switchVeldoSync(value);
    // If the user turns the switch on and the server rejects it, `isOn` is still false while
    // `value === "yes"` is true. They differ, the counter goes up, and the new key remounts the
    // switches with the stored setting.
    if (isOn(mode) !== (value === "yes")) setAnswers((count) => count + 1);
    // Checks the stored setting besides the wanted value, so that a rejected change starts no
    // sync.
    if (value === "yes" && isOn(mode)) requestSync();
  };

  const pleaseSelect = t("Please select");
  // An option with `tts` needs that value inside its label, so it is translated here and flagged
  // with `isOwnName`; the others hand over their plain text key.
  const schedule: MenuRow = {
    title: "Scheduled sync",
    mode: "scheduledSyncInterval",
    valueList: ScheduledSyncOptions.map(({ label, value, tts }) =>
      tts ? { label: t(label, { tts }), value, isOwnName: true } : { label, value },
    ),
  };
  // `isMergeRefused` is read during rendering and is no state of this component. Counting up
  // renders the page again, and the merge row disappears if the user has agreed.
  const answerMerge = async () => {
    await askToMerge();
    setAnswers((count) => count + 1);
  };
  // The merge row exists only while a refusal stands. In the row for the default, `icloud` is
  // shown as "Please select", like a source without a label.
  const rows: SettingsRow[] = [
    ...(isMergeRefused()
      ? [{ title: mergeTexts.title, subtitle: mergeTexts.refused, onPress: answerMerge }]
      : []),
    {
      title: "Set default sync option",
      value: (source !== "icloud" && sourceLabel(source)) || pleaseSelect,
      onPress: pickDefault,
    },
    { title: "Add data source", value: pleaseSelect, onPress: () => requireSignIn(() => addSource(lackOf)) },
    { title: "Remove data source", value: pleaseSelect, onPress: removeSource },
    ...maintenanceRows,
    schedule,
  ];
  return (
    <>
      <SettingsPage title="Sync options">
        <SettingsRows rows={rows} onSelect={selectInterval} />
        <SettingsRows key={answers} rows={SyncSwitchConfig} onSwitch={onSwitch} />
        <Button
          label={t("Manually enter token")}
          onPress={() => requireSignIn(() => enterToken(settingsHost))}
        />
      </SettingsPage>
      {riskySource ? (
        <ConfirmSheet
          title={t("Data loss warning")}
          text={t(
            "Some of your books are currently not downloaded to the local. Changing the default sync option may lead to data loss. We recommend downloading all books to the local by turn on Auto download cloud books in the setting before changing the default sync option. Click 'OK' to proceed without downloading.",
          )}
          onConfirm={() => handleDefault(riskySource)}
          onClose={() => setRiskySource("")}
        />
      ) : null}
    </>
  );
}

/**
 * The schedule row's `mode` arrives as the setting key. Only the setting is stored and no running
 * timer is changed here, hence the message about restarting.
 */
function selectInterval(mode: SettingKey, value: string): void {
  ConfigService.setReaderConfig(mode, value);
  toast.success(i18n.t("The new sync interval will take effect after restarting Veldo Reader"));
  toast.success(i18n.t("Setup successful"));
}
