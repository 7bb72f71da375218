// Books from another device of the same network: the address and the code to enter there, and what has arrived.

import { setStringAsync } from "expo-clipboard";
import { useKeepAwake } from "expo-keep-awake";
import { useFocusEffect } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { useCallback, useRef, useState } from "react";
import { Linking, ScrollView, StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { Illustration } from "@/components/base/Illustration";
import { Text } from "@/components/base/Text";
import { importFoundFiles } from "@/components/import/importSources";
import { i18n, useT } from "@/locales/i18n";
import { ownReason } from "@/services/explainFailure";
import {
  startTransfer,
  type Transfer,
  type UploadedBook,
  uploadedBooks,
} from "@/services/import/wifiTransfer";
import { toast } from "@/services/toast";
import { SourceNotice } from "./SourceNotice";
import { SourceScreen } from "./SourceScreen";

export function WifiTransferScreen() {
  const t = useT();
  const { transfer, failure, restart } = useTransfer();
  // A locked phone ends the transfer.
  useKeepAwake();
  // Filled only when the Refresh button beside the list is pressed; an upload does not show up by
  // itself.
  const [books, setBooks] = useState<readonly UploadedBook[]>([]);

  // If listing fails, the books shown before stay, and only a message appears.
  const detectFileChanges = () =>
    uploadedBooks().then(setBooks, (error) => {
      console.error("The uploaded books could not be listed", error);
      toast.error(t("Failed to read folder"));
    });
  const [isReading, setReading] = useState(false);
  // Takes every listed book, as there is nothing to tick here. The paths are already known, so
  // locate just returns them.
  const handleImport = async () => {
    setReading(true);
    await importFoundFiles(books.map(({ name, path }) => ({ name, locate: async () => path })));
    setReading(false);
  };

  // With neither a transfer nor a failure the server is still starting, so the spinner shows. A
  // failure puts its reason and a button to try again in the same place. The footer is false
  // without books, and SourceScreen then draws no bar for it.
  return (
    <SourceScreen
      title={t("WiFi transfer")}
      subtitle="By connecting to the same WiFi, easily import books from other devices"
      footer={
        books.length > 0 && (
          <Button kind="primary" label={t("Import")} isBusy={isReading} onPress={handleImport} />
        )
      }
    >
      <ScrollView contentContainerStyle={styles.column}>
        <View style={styles.picture}>
          <Illustration icon="wifi" size={88} />
        </View>
        {transfer ? (
          <Address {...transfer} />
        ) : (
          <SourceNotice isWaiting={!failure} text={failure || t("Loading...")}>
            {!!failure && <Button kind="primary" label={t("Refresh")} onPress={restart} />}
          </SourceNotice>
        )}
        <Text style={styles.hint}>
          {t(
            "Please enter the above address in the browser on another device. Do not lock the screen or leave this page during the transfer",
          )}
        </Text>
        <View style={styles.bar}>
          <Text isBold role="heading" style={styles.heading}>
            {t("Book list")}
          </Text>
          <Button label={t("Refresh")} icon="rotate-cw" onPress={detectFileChanges} />
        </View>
        {books.length === 0 && (
          <Text style={styles.hint}>
            {t("After the upload is complete, please click the refresh button")}
          </Text>
        )}
        {books.map(({ name, path }) => (
          <Text key={path} numberOfLines={1}>
            {name}
          </Text>
        ))}
      </ScrollView>
    </SourceScreen>
  );
}

/**
 * Shows the running transfer's address, which can be opened or copied, and its code, which can be
 * selected.
 */
function Address({ address, code }: Transfer) {
  const t = useT();
  const { colors } = useTheme();
  // openURL rejects if nothing can open the address; the catch turns that into a message.
  const open = () => Linking.openURL(address).catch(() => toast.error(t("Could not open the address")));
  const copy = async () => {
    // A copy can fail by answering false or by rejecting. The catch makes both the same, so each
    // ends in the error message.
    if (await setStringAsync(address).catch(() => false)) toast.success(t("Copied to clipboard"));
    else toast.error(t("Operation failed"));
  };
  // The code is split after its fourth character to make it easier to read: "ABCD1234" is shown as
  // "ABCD-1234". The hyphen is not part of the code itself.
  return (
    <View style={[styles.box, { backgroundColor: colors.card, borderColor: colors.border }]}>
      <View style={styles.bar}>
        <Button role="link" label={address} onPress={open} style={styles.address} />
        <Button kind="icon" icon="copy" label={t("Copy")} onPress={copy} />
      </View>
      <Text style={styles.hint}>{t("Code for the other device")}</Text>
      <Text isBold selectable style={styles.code}>{`${code.slice(0, 4)}-${code.slice(4)}`}</Text>
    </View>
  );
}

/** The server runs while this screen is in front, and no longer. */
function useTransfer() {
  // Held in one object that is replaced as a whole, so an address and a failure can never be shown
  // together.
  const [state, setState] = useState<{ transfer?: Transfer; failure?: string }>({});
  const running = useRef<AbortController>(null);
  // Serves both as the focus effect and as the button's action. The function it returns is the
  // clean-up for the effect; the button has no use for it.
  const restart = useCallback(() => {
    running.current?.abort();
    running.current = new AbortController();
    // Each start keeps its own signal, so that a late failure is checked against the transfer it
    // came from and not against the newest.
    const { signal } = running.current;
    // Ending a transfer on purpose is no failure, so it is passed over. Without this check, an old
    // transfer that fails late would replace the state of the one started after it.
    const fail = (error: unknown) => {
      if (signal.aborted) return;
      console.error("Server error:", error);
      setState({ failure: i18n.t(ownReason(error, "Operation failed")) });
    };
    // Takes the old address or reason away, which brings back the spinner until the new start is
    // settled.
    setState({});
    // A rejected start and a call of the callback both end in fail, so either one puts a reason in
    // place of the address.
    startTransfer(signal, () => fail(new Error("Connection failed"))).then(
      (transfer) => setState({ transfer }),
      fail,
    );
    // Looks up the controller only when focus is lost, so it also ends a transfer that was started
    // later with the button.
    return () => running.current?.abort();
  }, []);
  // restart must stay the same function between renders. If it changed, each new state would end
  // the server and start another. Coming back to the screen begins a new transfer.
  useFocusEffect(restart);
  return { ...state, restart };
}

const styles = StyleSheet.create({
  column: { gap: 12, paddingHorizontal: 20, paddingBottom: 20 },
  picture: { alignItems: "center" },
  box: { borderWidth: 1, borderRadius: 16, padding: 8, paddingBottom: 16, gap: 4 },
  bar: { flexDirection: "row", alignItems: "center", justifyContent: "space-between" },
  address: { flex: 1, marginStart: 44 },
  code: { fontSize: 28, letterSpacing: 3, textAlign: "center", writingDirection: "ltr" },
  heading: { fontSize: 16 },
  hint: { textAlign: "center", opacity: 0.7 },
});
