// The drives that books can be fetched from. One that is not bound yet is bound here.

import { useEffect, useRef, useState } from "react";
import { ScrollView, StyleSheet } from "react-native";
import { useDriveReturn } from "@/components/account/useAuthReturn";
import { Button } from "@/components/base/Button";
import { ListRow } from "@/components/base/ListRow";
import { Text } from "@/components/base/Text";
import { startImport } from "@/components/import/importSources";
import {
  type BindingHost,
  bindWithCode,
  enterToken,
  fetchSources,
  handleBind,
  requireSignIn,
} from "@/components/sync/binding";
import { DriveLogo } from "@/components/sync/DriveLogo";
import { type SyncOption, SyncOptions } from "@/kit/sync/syncOptions";
import { useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { SourceScreen } from "../SourceScreen";
import { DriveBrowser } from "./DriveBrowser";

/** They show the app only a folder of its own; their own apps offer the rest to the system's file picker. */
const byPicker = SyncOptions.filter(({ value }) => value === "google" || value === "dropbox");
/**
 * The order of the rows: drives that are not scoped come first, then those that go through the
 * file picker.
 */
const drives = [...SyncOptions.filter(({ scoped }) => !scoped), ...byPicker];
/**
 * In milliseconds. The hint's duration and the wait before the picker are the same four seconds,
 * so the picker does not cover the hint while it is being read.
 */
const READING_TIME = 4_000;

export function ImportCloudScreen() {
  const t = useT();
  const bound = useManagerStore((state) => state.dataSourceList);
  // The value of the drive being browsed; while there is none, the list of drives is shown.
  const [open, setOpen] = useState("");
  const pickerTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Handed to each way of binding used here. Its onBound is setOpen, so a drive is opened as soon
  // as it is reported as bound.
  const host: BindingHost = { screen: "import-cloud", onBound: setOpen };
  useDriveReturn(host.screen, (source, code) => bindWithCode(host, source, code));
  // The clean-up stops a waiting picker, which would otherwise open over another screen if the
  // user leaves within the four seconds.
  useEffect(() => {
    fetchSources();
    return () => clearTimeout(pickerTimer.current);
  }, []);

  // A bound drive opens and an unbound one is bound first, both only after sign-in. The drives in
  // byPicker skip all that: they show a hint and then start the local import.
  const choose = (drive: SyncOption) => {
    // Comes before everything else, so a second press within the wait cannot bring up two pickers,
    // or one on top of a drive that was just opened.
    clearTimeout(pickerTimer.current);
    // Compares the objects themselves, which works because both lists hold the same entries of
    // SyncOptions.
    if (!byPicker.includes(drive))
      return requireSignIn(() =>
        bound.includes(drive.value) ? setOpen(drive.value) : handleBind(host, drive.value),
      );
    toast.plain(t("Please install the app first", { label: drive.label }), { duration: READING_TIME });
    pickerTimer.current = setTimeout(() => startImport("local"), READING_TIME);
  };

  // Placed after the hooks, whose order must not change between renders. The key gives each drive
  // a fresh browser, so a path or ticks from one are never carried into another.
  if (open) return <DriveBrowser key={open} source={open} onClose={() => setOpen("")} />;
  const footer = (
    <>
      <Button label={t("Manually enter token")} onPress={() => requireSignIn(() => enterToken(host))} />
      <Text style={styles.small}>
        {t(
          "Veldo Reader has no affiliation, association, authorization, or endorsement with the aforementioned services. All product and company names are registered trademarks of their original owners.",
        )}
      </Text>
    </>
  );
  return (
    <SourceScreen title={t("From cloud storage")} subtitle="Import books from cloud storage" footer={footer}>
      <ScrollView>
        {drives.map((drive) => (
          <ListRow
            key={drive.value}
            label={t(drive.label)}
            icon={<DriveLogo source={drive.value} />}
            leadsOn
            onPress={() => choose(drive)}
          />
        ))}
      </ScrollView>
    </SourceScreen>
  );
}

const styles = StyleSheet.create({ small: { fontSize: 11, textAlign: "center", opacity: 0.7 } });
