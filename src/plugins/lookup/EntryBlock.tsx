// A dictionary's entry: the word, how it sounds, its forms, its meanings and the words near it.

import { useTheme } from "expo-router/react-navigation";
import { useEffect, useRef } from "react";
import { Text as Span, StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { useAccent } from "@/components/base/themes";
import { type ClipPlayer, createClipPlayer } from "@/device/sound/clipPlayer";
import type { DictionaryEntry } from "@/kit/account/readerReplies";
import { isOn } from "@/kit/settings/setting";
import { useT } from "@/locales/i18n";
import { formsOf } from "./entryTexts";

/**
 * Draws an entry as it is and keeps no state. Parts that are empty leave out their heading and
 * border as well. The keys come from the content: a meaning's type and definition together, since
 * one type can have several meanings.
 */
export function EntryBlock({ entry }: { entry: DictionaryEntry }) {
  const { word, pronunciation, audio, form, meaning, comparison } = entry;
  const t = useT();
  const accent = { color: useAccent().text };
  // Shared by the meanings and the comparison; the line above each section takes its colour from
  // the theme.
  const section = [styles.section, { borderColor: useTheme().colors.border }];
  return (
    <View style={styles.entry}>
      <Text isBold role="heading" style={styles.word}>
        {word}
      </Text>
      <View style={styles.sound}>
        <Text style={styles.text}>{pronunciation}</Text>
        {audio !== "" && <Speaker address={audio} />}
      </View>
      {form.length > 0 && <Text style={styles.text}>{`${t("Inflection")}: ${formsOf(entry)}`}</Text>}
      {meaning.map(({ type, definition, examples }) => (
        <View key={type + definition} style={section}>
          {type !== "" && <Text isBold>{type}</Text>}
          <Text style={[styles.text, accent]}>{definition}</Text>
          {examples.map(({ sentence, translation }) => (
            <View key={sentence}>
              <Text isBold>{sentence}</Text>
              <Text style={styles.faded}>{translation}</Text>
            </View>
          ))}
        </View>
      ))}
      {comparison.length > 0 && (
        <View style={section}>
          <Text isBold>{t("Word comparison")}</Text>
          {comparison.map(({ word_to_compare: near, analysis }) => (
            <Text key={near} style={styles.text}>
              <Span style={accent}>{`${near}: `}</Span>
              {analysis}
            </Text>
          ))}
        </View>
      )}
    </View>
  );
}

/**
 * Serves both the automatic playing and the button. Without a player it does nothing, and a
 * failure is only logged, so the entry stays readable when its sound cannot be played.
 */
const play = (player: ClipPlayer | null) =>
  void player?.play().catch((error) => console.warn("The word could not be played", error));

/**
 * A component of its own, so that a player exists only while an entry with a sound is on the
 * screen.
 */
function Speaker({ address }: { address: string }) {
  const t = useT();
  // A ref, since a new player changes nothing that is drawn. The button reads it at the press and
  // so gets the latest one.
  const player = useRef<ClipPlayer>(null);
  useEffect(() => {
    // The cleanup releases this very player and not whatever the ref holds by then. Each address
    // gets its own, released when the address changes or the entry goes away.
    const own = createClipPlayer(address);
    player.current = own;
    // Read when the player is made, so switching the setting on does not play a word that is
    // already open.
    if (isOn("isAutoPronounce")) play(own);
    return () => own.release();
  }, [address]);
  return (
    <Button kind="icon" icon="volume-2" label={t("Pronunciation")} onPress={() => play(player.current)} />
  );
}

const styles = StyleSheet.create({
  entry: { gap: 6 },
  word: { fontSize: 24 },
  sound: { flexDirection: "row", alignItems: "center" },
  text: { fontSize: 16, flexShrink: 1 },
  section: { gap: 6, borderTopWidth: 1, marginTop: 6, paddingTop: 12 },
  faded: { opacity: 0.7 },
});
