// Imports files that are dropped onto the app's window.

import Feather from "@expo/vector-icons/Feather";
import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { listenToDrops } from "@/device/exchange/givenFiles";
import { useT } from "@/locales/i18n";
import { Text } from "../base/Text";
import { useAccent } from "../base/themes";
import { importGivenFiles } from "./importSources";

/**
 * Stays mounted and listening all the time, but draws the veil only while files are held over the
 * window.
 */
export function FileDrop() {
  const t = useT();
  const accent = useAccent();
  const [isOver, setOver] = useState(false);
  // What `listenToDrops` returns becomes the effect's cleanup. The empty dependency list keeps one
  // listener for the component's whole life.
  useEffect(
    () =>
      listenToDrops({
        onOver: setOver,
        // `files` is a promise. The catch stands after `then`, so it also covers a failure inside
        // `importGivenFiles`; either is only logged.
        onDrop: (files) =>
          void files
            .then(importGivenFiles)
            .catch((error) => console.error("The dropped files cannot be read", error)),
      }),
    [],
  );
  // Must stay below the hooks, which have to run in every render.
  if (!isOver) return null;
  return (
    <View style={styles.veil}>
      <View style={[styles.frame, { backgroundColor: accent.background, borderColor: accent.text }]}>
        <Feather name="download" size={40} color={accent.text} />
        <Text isBold style={[styles.text, { color: accent.text }]}>
          {t("Drop books here to add them")}
        </Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  veil: { position: "absolute", inset: 0, zIndex: 900, padding: 20 },
  frame: {
    flex: 1,
    alignItems: "center",
    justifyContent: "center",
    gap: 16,
    borderWidth: 2,
    borderStyle: "dashed",
    borderRadius: 20,
    opacity: 0.95,
  },
  text: { fontSize: 18, textAlign: "center" },
});
