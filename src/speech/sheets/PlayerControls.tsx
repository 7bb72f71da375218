// The player's five buttons: voice, previous, play, next, options.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import { Button, type ButtonProps } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { useAsyncValue } from "@/components/base/useAsyncValue";
import { useT } from "@/locales/i18n";
import { navigation } from "@/services/navigation";
import { useManagerStore } from "@/stores/managerStore";
import { usePluginStore } from "@/stores/pluginStore";
import { useReaderStore } from "@/stores/readerStore";
import type { ReadAloud } from "../player/readAloud";
import { shortName, voicesOfEngine } from "../voices/voiceLists";
import { formatSpeed, formatTimerValue } from "./speechLabels";

/**
 * Draws the player's buttons and connects them to the session's ReadAloud. Previous and next go
 * straight to its player, play goes through `toggle`, and the two buttons that lead away from the
 * sheet call `interrupt` before they do so. The captions follow the reader store and stay empty
 * where there is nothing to tell, as with normal speed or no timer.
 */
export function PlayerControls({ readAloud }: { readAloud: ReadAloud }) {
  const t = useT();
  const { colors } = useTheme();
  const { player } = readAloud;
  const isPlaying = useReaderStore((state) => state.isAudioPlaying);
  const speed = useReaderStore((state) => state.speechSpeed);
  const timer = useReaderStore((state) => state.timerValue);
  const voice = useVoiceLabel();
  const { setCurrentSheet } = useManagerStore.getState();

  const chooseVoice = () => {
    // The counterpart is `goOn`, which AudioPlayerSheet calls when its screen has the focus again.
    readAloud.interrupt();
    // The player sheet renders nothing once this is empty, so it is gone before the voice screen
    // is pushed.
    setCurrentSheet("");
    navigation.push("/voice-list");
  };
  const openOptions = () => {
    readAloud.interrupt();
    setCurrentSheet("audioOptionSheet");
  };
  return (
    <View style={styles.bar}>
      <Control icon="user" label={t("Select TTS voice")} caption={voice} onPress={chooseVoice} />
      <Control icon="rotate-ccw" label={t("Previous sentence")} onPress={() => player.prev()} />
      <Control
        icon={<Feather name={isPlaying ? "pause-circle" : "play-circle"} size={52} color={colors.text} />}
        label={t(isPlaying ? "Pause" : "Play")}
        caption={timer > 0 ? formatTimerValue(timer) : ""}
        onPress={() => readAloud.toggle()}
      />
      <Control icon="rotate-cw" label={t("Next sentence")} onPress={() => player.next()} />
      <Control
        icon="sliders"
        label={t("Speech options")}
        caption={speed === 1 ? "" : formatSpeed(speed)}
        onPress={openOptions}
      />
    </View>
  );
}

/**
 * The caption is rendered even when empty: its minimum height keeps all buttons of the bar at the
 * same level. `style` follows the spread, so a style from the caller has no effect.
 */
function Control({ caption, ...button }: ButtonProps & { caption?: string }) {
  return (
    <View style={styles.control}>
      <Button kind="icon" {...button} style={styles.button} />
      <Text numberOfLines={1} style={styles.caption}>
        {caption}
      </Text>
    </View>
  );
}

/**
 * Looks the chosen voice up among the voices of its engine, which are loaded again when the engine
 * or the plugins change. The result is undefined while they load, and the bare identifier if the
 * loaded list lacks the voice.
 */
function useVoiceLabel(): string | undefined {
  const voice = useReaderStore((state) => state.speechVoice);
  const engine = useReaderStore((state) => state.speechEngine);
  const plugins = usePluginStore((state) => state.ttsPlugins);
  const voices = useAsyncValue(() => voicesOfEngine(engine, plugins), [engine, plugins]);
  const chosen = voices?.find(({ identifier }) => identifier === voice);
  return chosen ? shortName(chosen).name : voices && voice;
}

const styles = StyleSheet.create({
  bar: { flexDirection: "row", justifyContent: "center", paddingHorizontal: 10, paddingVertical: 8 },
  control: { flex: 1, maxWidth: 110, alignItems: "center" },
  button: { width: 56, height: 56, borderRadius: 28 },
  caption: { maxWidth: "100%", minHeight: 16, fontSize: 12, opacity: 0.7 },
});
