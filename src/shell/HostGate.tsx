// Says why nothing can be saved: this window has no access, another window has the library, or the device host has ended.

import { type ReactNode, useSyncExternalStore } from "react";
import { StyleSheet } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { View as ThemedView } from "@/components/base/View";
import { DialogFrame, useDialogFocus } from "@/device/screen/dialogFrame";
import { libraryAccess, onLibraryAccess, takeOver } from "@/device/storage/libraryAccess";
import { useT } from "@/locales/i18n";

/**
 * "locked" and "taken" put a notice in place of the children, which unmounts the app's screens and
 * drops their state. Every other state renders the children, and "lost" adds a bar above them.
 */
export function HostGate({ children }: { children: ReactNode }) {
  const t = useT();
  // Renders again when the library's state changes, so a notice goes away by that change and not
  // by the press on its button.
  const state = useSyncExternalStore(onLibraryAccess, libraryAccess);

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
  // The children keep the first place in the fragment with or without the bar. React therefore
  // keeps the mounted screens, and the text typed in them, when the state turns to "lost".
  return (
    <>
      {children}
      {/* The app stays in sight below, with all that was typed. */}
      {state === "lost" && (
        <ThemedView role="alert" style={styles.bar}>
          <Text isBold role="heading">
            {t("Veldo Reader has been stopped")}
          </Text>
          <Text>
            {t(
              "Start it again: it opens in a new window, or prints its new address. What you have not saved here can still be copied.",
            )}
          </Text>
        </ThemedView>
      )}
    </>
  );
}

/**
 * Without a `button` the notice offers nothing to press, as for "locked", where this window cannot
 * help itself.
 */
interface NoticeProps {
  title: string;
  text: string;
  button?: { label: string; onPress: () => void };
}

/**
 * The frame from `useDialogFocus` has to reach `DialogFrame`, which connects the two. `style`
 * follows the spread, so the notice sets the button's look and the caller only its label and
 * action.
 */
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

/**
 * The bar has no `bottom`, so it is only as high as its text and leaves the rest of the app
 * uncovered.
 */
const styles = StyleSheet.create({
  bar: { position: "absolute", top: 0, start: 0, end: 0, zIndex: 2_000, padding: 16, gap: 4 },
  notice: { flex: 1, alignItems: "center", justifyContent: "center", padding: 30, gap: 12 },
  title: { fontSize: 20, textAlign: "center" },
  text: { fontSize: 16, textAlign: "center" },
  button: { marginTop: 12 },
});
