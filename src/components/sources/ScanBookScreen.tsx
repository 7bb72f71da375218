// The book files of the whole device, to choose from.

import { FlashList } from "@shopify/flash-list";
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { ListRow } from "@/components/base/ListRow";
import { SearchField } from "@/components/base/SearchField";
import { Text } from "@/components/base/Text";
import { Tick } from "@/components/base/Tick";
import { importFoundFiles } from "@/components/import/importSources";
import { openListSheet } from "@/components/sheets/sheetRequests";
import { type ScannedBook, scanStorage } from "@/device/storage/folders";
import {
  hasManageExternalStoragePermission,
  requestManageExternalStoragePermission,
} from "@/device/system/permissions";
import { supportedFormats } from "@/kit/library/supportedFormats";
import { containsText } from "@/kit/records/searchPattern";
import { i18n, useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { SourceNotice } from "./SourceNotice";
import { SourceScreen } from "./SourceScreen";
import { scanOrders, sizeText } from "./scannedBooks";

/** Smaller files of these kinds are mostly notes and programs' own. */
const LEAST_SIZE = 20_480;
/**
 * Shared by the toasts that tell how a scan ended.
 */
const id = "scanBook";

/**
 * The results are sorted, then filtered by the search, then listed. The ticks are kept apart from
 * that chain, so neither a new order nor a search changes them.
 */
export function ScanBookScreen() {
  const t = useT();
  const { results, isScanning, scanDevice } = useScan();
  const [search, setSearch] = useState("");
  const [orderValue, setOrder] = useState("name:asc");
  // Keyed by path, with the whole book as the value, so the import needs no look-up in the results
  // and includes ticked books that the search hides.
  const [ticked, setTicked] = useState<ReadonlyMap<string, ScannedBook>>(new Map());
  const [isReading, setReading] = useState(false);
  const order = scanOrders.find(({ value }) => value === orderValue);
  // Sorts a copy, because sort works in place and the results are React state. The filter is a
  // step of its own, so typing in the search field does not sort again.
  const sorted = useMemo(() => [...results].sort(order?.compare), [results, order]);
  const shown = useMemo(
    () => sorted.filter(({ name }) => containsText(name, search.trim())),
    [sorted, search],
  );
  // Looks only at the books on show. The length check is needed because every() is true for an
  // empty list, which would tick the box with nothing below it.
  const areAllTicked = shown.length > 0 && shown.every(({ path }) => ticked.has(path));

  const toggle = (book: ScannedBook) => {
    const next = new Map(ticked);
    // delete answers whether the path was there, so one call both tests and unticks. The change is
    // made on a new Map, since React would take the same one for no change.
    if (!next.delete(book.path)) next.set(book.path, book);
    setTicked(next);
  };
  // Replaces the whole selection. With two books ticked and a search that shows three others, the
  // first press leaves just those three ticked, and the next press leaves none.
  const toggleAll = () => setTicked(new Map(areAllTicked ? [] : shown.map((book) => [book.path, book])));
  const chooseOrder = async () => {
    // The sheet gets labels and values only; the compare function is found again by value on the
    // next render.
    const list = scanOrders.map(({ label, value }) => ({ label, value }));
    const chosen = await openListSheet({
      title: t("Sort"),
      list,
      target: "sortScannedBook",
      defaultValue: orderValue,
      height: 460,
    });
    // Closing the sheet without a choice keeps the order.
    if (chosen) setOrder(chosen.value);
  };
  const handleImport = async () => {
    if (ticked.size === 0) return toast.error(t("Please select at least one file"));
    // These files already have a path on the device, so locate only has to hand it back.
    const found = [...ticked.values()].map(({ name, path }) => ({ name, locate: async () => path }));
    setReading(true);
    // The ticks are cleared only if the import reports success; otherwise the selection stays for
    // another try.
    if (await importFoundFiles(found)) setTicked(new Map());
    setReading(false);
  };

  // Counts the books that match the search, not all that were found.
  const footer = (
    <View style={styles.bar}>
      <Text>{t("Total books", { count: shown.length })}</Text>
      <Button label={t("Rescan")} icon="refresh-cw" isBusy={isScanning} onPress={scanDevice} />
    </View>
  );
  // The ticks are passed to the list as extraData, since rows would not be redrawn for a change
  // outside data. A label loses its last extension, but a dot at the very start is kept:
  // "a.b.epub" becomes "a.b", while ".epub" stays.
  return (
    <SourceScreen
      title={t("Scan local books")}
      subtitle="Scan local device for supported books"
      action={<Button label={`${t("Import")} (${ticked.size})`} isBusy={isReading} onPress={handleImport} />}
      footer={footer}
    >
      <SearchField placeholder={t("Search scanned books")} onChangeText={setSearch} />
      {results.length > 0 && (
        <View style={styles.bar}>
          <ListRow
            role="checkbox"
            aria-checked={areAllTicked}
            label={t("Select all")}
            icon={<Tick isTicked={areAllTicked} />}
            onPress={toggleAll}
          />
          <Button
            label={order ? t(order.label) : ""}
            icon="chevron-down"
            onPress={chooseOrder}
            style={styles.order}
          />
        </View>
      )}
      {shown.length > 0 ? (
        <FlashList
          data={shown}
          extraData={ticked}
          maintainVisibleContentPosition={{ disabled: true }}
          keyExtractor={({ path }) => path}
          renderItem={({ item }) => (
            <ListRow
              role="checkbox"
              aria-checked={ticked.has(item.path)}
              label={item.name.replace(/(?!^)\.[^.]*$/, "")}
              detail={[item.extension.toUpperCase(), sizeText(item.size), item.folder].join(" · ")}
              onPress={() => toggle(item)}
            >
              <Tick isTicked={ticked.has(item.path)} />
            </ListRow>
          )}
        />
      ) : (
        <SourceNotice
          isEmpty
          isWaiting={isScanning}
          text={t(isScanning ? "Scanning..." : "No supported books found")}
        >
          {!isScanning && <Button kind="primary" label={t("Scan local books")} onPress={scanDevice} />}
        </SourceNotice>
      )}
    </SourceScreen>
  );
}

/** Scans once when the screen opens; a scan ends with the screen. */
function useScan() {
  const [results, setResults] = useState<readonly ScannedBook[]>([]);
  const [isScanning, setScanning] = useState(false);
  // Belongs to the latest scan. It is a ref because changing it need not draw anything, and the
  // clean-up must find the newest one.
  const running = useRef<AbortController>(null);

  // Starting again ends a scan that is still running, so two never compete for the results.
  const scanDevice = useCallback(async () => {
    running.current?.abort();
    running.current = new AbortController();
    // Held in a local, because by the time the scan ends running.current may belong to a newer
    // one.
    const { signal } = running.current;
    setScanning(true);
    // Empties the list, so the waiting notice takes its place during a rescan.
    setResults([]);
    try {
      const found = await scanStorage(supportedFormats, LEAST_SIZE, signal);
      setResults(found);
      if (found.length > 0) toast.success(i18n.t("Found {{count}} books", { count: found.length }), { id });
      else toast.error(i18n.t("No supported books found"), { id });
    } catch (error) {
      // An ended scan leaves without a message and without touching isScanning, which a newer scan
      // may have set to true.
      if (signal.aborted) return;
      console.error("scanDevice error", error);
      toast.error(i18n.t("Failed to read folder"), { id });
    }
    setScanning(false);
  }, []);

  // Without the permission this only asks for it; the scan is then started with a button.
  // scanDevice never changes, so the effect runs once for each time the screen is mounted.
  useEffect(() => {
    void hasManageExternalStoragePermission().then(
      async (has) => void (await (has ? scanDevice() : requestManageExternalStoragePermission())),
    );
    return () => running.current?.abort();
  }, [scanDevice]);
  return { results, isScanning, scanDevice };
}

const styles = StyleSheet.create({
  bar: { flexDirection: "row", alignItems: "center", justifyContent: "space-between" },
  order: { flexShrink: 1, marginEnd: 6 },
});
