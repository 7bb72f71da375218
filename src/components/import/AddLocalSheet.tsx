// The add-book sheet: shows the progress of an import, and the files that could not be imported.

import Feather from "@expo/vector-icons/Feather";
import { usePathname } from "expo-router";
import { useEffect, useRef, useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { useStore } from "zustand";
import { dropPreloadedPage } from "@/device/pages/pageFrame";
import { WebView, type WebViewHandle } from "@/device/pages/webView";
import { useT } from "@/locales/i18n";
import { fetchScript } from "@/services/localServer/fetchScript";
import { type AddBookConfig, useManagerStore } from "@/stores/managerStore";
import { Button } from "../base/Button";
import { CircleAnimation } from "../base/CircleAnimation";
import { Text } from "../base/Text";
import { useAccent } from "../base/themes";
import { AppSheet } from "../sheets/AppSheet";
import { closeSheetNamed } from "../sheets/sheetRequests";
import { checkWebView } from "./checkWebView";
import { ImportPage, needsLargePage } from "./importPage";
import { ImportRun } from "./importRun";

/**
 * It stays when another sheet opens, such as the controls of an open book: files that another program hands over are
 * imported while the user reads on.
 */
export function AddLocalSheet() {
  // Null unmounts the import with its page and its state; an empty list would still mount it.
  const requests = useManagerStore((state) => state.addBookConfigs);
  return requests && <ImportSheet requests={requests} />;
}

/**
 * Joins three parts: the hidden web view, the `ImportPage` that talks to it, and the `ImportRun`
 * whose state is drawn here. Requests go into the run through an effect, and the web view's
 * messages go back to the page.
 */
function ImportSheet({ requests }: { requests: readonly AddBookConfig[] }) {
  const t = useT();
  const serverUrl = useManagerStore((state) => state.serverUrl);
  const webView = useRef<WebViewHandle>(null);
  // `count` is the web view's key. The first page is already the large one if a request needs it,
  // which saves a reload later.
  const [frame, setFrame] = useState({ isLarge: requests.some(needsLargePage), count: 0 });
  const path = useRef("");
  // Refreshed on each render, because `shelfOnScreen` is created only once and would otherwise
  // keep seeing the first path.
  path.current = usePathname();

  // Held in state without a setter, so the same page and run serve the sheet until it unmounts,
  // however often it renders.
  const [{ page, run }] = useState(() => {
    const host = {
      injectJavaScript: (script: string) => webView.current?.injectJavaScript(script),
      // Raising the count remounts the web view even if `isLarge` stays the same, as it does when
      // `ImportPage` reloads after a timeout.
      load: (isLarge: boolean) => {
        dropPreloadedPage();
        setFrame(({ count }) => ({ isLarge, count: count + 1 }));
      },
    };
    const page = new ImportPage(host, frame.isLarge);
    const shelfOnScreen = () =>
      path.current === "/shelf" ? useManagerStore.getState().currentShelfName : "";
    return { page, run: new ImportRun(page, shelfOnScreen) };
  });
  const { status, position, count, fileName, problems, isDone, isReport, ...counts } = useStore(run.state);
  // One imported file is enough for the first text: 2 of 5 gives a count, 0 of 5 gives "Import
  // failed". It is shown only as the title of the report.
  const result =
    counts.importedCount > 0
      ? t("Imported {{count}} of {{total}} files", { count: counts.importedCount, total: counts.givenCount })
      : t("Import failed");

  // Files can be dropped while the sheet is already open.
  const latest = useRef(requests);
  // Runs for the first list and again for each new one. `latest` is set here for the cleanup
  // below, which would otherwise compare with the list of the first render.
  useEffect(() => {
    latest.current = requests;
    run.add(requests);
  }, [run, requests]);
  useEffect(
    () => () => {
      // The engine is still working on a book at this point, so its page must not be kept for
      // later use.
      if (page.isReading) dropPreloadedPage();
      run.close();
      // Clears the store only if it still holds the list that this sheet received last. After
      // `close` it holds null, and a newer list belongs to whoever set it.
      if (useManagerStore.getState().addBookConfigs === latest.current) {
        useManagerStore.getState().setAddBookConfigs(null);
      }
      // Comes last, when the page has had its chance to report its user agent. If it never did,
      // the text is empty and the check ends at once.
      void checkWebView(page.userAgent);
    },
    [run, page],
  );
  // Closes by itself only when there is nothing to report; a report stays until the user dismisses
  // it.
  useEffect(() => {
    if (isDone && !isReport) close();
  }, [isDone, isReport]);

  // The web view stands outside the sheet, so it can load while `count` is still 0 and no sheet is
  // visible. It is left out until the server has a URL.
  return (
    <>
      {serverUrl !== "" && (
        <WebView
          key={frame.count}
          ref={webView}
          uri={`${serverUrl}/${frame.isLarge ? "withdep" : "nodep"}.html`}
          title={t("Add book")}
          isHidden
          onMessage={(text) => page.onMessage(text)}
          onLoadStart={() => page.onLoadStart()}
          onLoadEnd={() => void fetchScript(webView, serverUrl)}
        />
      )}
      {(count > 0 || isReport) && (
        <AppSheet
          title={isReport ? result : t("Add book")}
          height={360}
          closesOnPressOutside={false}
          onDismiss={close}
        >
          {isReport ? (
            <Report problems={problems} />
          ) : (
            <View style={styles.progress}>
              <CircleAnimation title={`${t(status)} (${position}/${count})`} />
              <Text numberOfLines={1} style={styles.file}>
                {fileName}
              </Text>
            </View>
          )}
        </AppSheet>
      )}
    </>
  );
}

function close(): void {
  // In this order: another import may wait for the sheet to close.
  useManagerStore.getState().setAddBookConfigs(null);
  closeSheetNamed("addLocalSheet");
}

/** The list of files that could not be imported. */
function Report({ problems }: { problems: readonly string[] }) {
  const t = useT();
  const accent = useAccent();
  return (
    <>
      <ScrollView contentContainerStyle={styles.report}>
        {problems.map((problem, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the texts are not unique, since a file may be given twice
          <View key={index} style={styles.problem}>
            <Feather name="alert-circle" size={17} color={accent.text} />
            <Text style={styles.text}>{problem}</Text>
          </View>
        ))}
      </ScrollView>
      <Button kind="primary" label={t("Confirm")} onPress={close} style={styles.button} />
    </>
  );
}

const styles = StyleSheet.create({
  progress: { flex: 1, justifyContent: "center", gap: 14, paddingHorizontal: 20 },
  file: { textAlign: "center", opacity: 0.5 },
  report: { paddingHorizontal: 20, gap: 12 },
  problem: { flexDirection: "row", gap: 10 },
  text: { flex: 1 },
  button: { margin: 20 },
});
