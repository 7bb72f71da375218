// Covers the app while nothing can be saved: this window has no access, another window has the library, or the device
// host has stopped.

import { type ReactNode, useEffect, useState, useSyncExternalStore } from "react";
import { StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { View as ThemedView } from "@/components/base/View";
import { DialogFrame, useDialogFocus } from "@/device/screen/dialogFrame";
import { libraryAccess, onLibraryAccess, takeOver } from "@/device/storage/libraryAccess";
import { useT } from "@/locales/i18n";

/** Shorter interruptions are not shown. */
const PATIENCE = 1_500;

export function HostGate({ children }: { children: ReactNode }) {
  const t = useT();
  const state = useSyncExternalStore(onLibraryAccess, libraryAccess);
  const isGone = useHolds(state === "lost", PATIENCE);

  if (state === "locked") {
    return (
      <Notice
        title={t("This window has no access")}
        text={t("Open the full address that Veldo Reader printed when it started.")}
      />
    );
  }
  if (state === "taken") {
    return (
      <Notice
        title={t("The library is open in another window")}
        text={t("Only one window can use it at a time.")}
        button={{ label: t("Use it here"), onPress: takeOver }}
      />
    );
  }
  return (
    <>
      {children}
      {/* The app stays mounted below, so that nothing typed is lost. */}
      {isGone && (
        <View style={[StyleSheet.absoluteFill, styles.cover]}>
          <Notice
            title={t("Veldo Reader has been stopped")}
            text={t("Start it again, and this page will continue by itself.")}
          />
        </View>
      )}
    </>
  );
}

interface NoticeProps {
  title: string;
  text: string;
  button?: { label: string; onPress: () => void };
}

function Notice({ title, text, button }: NoticeProps) {
  const frame = useDialogFocus();
  return (
    <DialogFrame frame={frame} title={title}>
      <ThemedView style={styles.notice}>
        <Text isBold role="heading" style={styles.title}>
          {title}
        </Text>
        <Text style={styles.text}>{text}</Text>
        {button && <Button kind="primary" {...button} style={styles.button} />}
      </ThemedView>
    </DialogFrame>
  );
}

/** True once the condition has been true for `time` milliseconds. */
function useHolds(condition: boolean, time: number): boolean {
  const [holds, setHolds] = useState(false);
  useEffect(() => {
    if (!condition) return;
    const timer = setTimeout(() => setHolds(true), time);
    return () => {
      clearTimeout(timer);
      setHolds(false);
    };
  }, [condition, time]);
  return holds;
}

const styles = StyleSheet.create({
  cover: { zIndex: 2_000 },
  notice: { flex: 1, alignItems: "center", justifyContent: "center", padding: 30, gap: 12 },
  title: { fontSize: 20, textAlign: "center" },
  text: { fontSize: 16, textAlign: "center" },
  button: { marginTop: 12 },
});
