// The phone's own voices. They speak directly: no well-kept module has them speak to a file.

import { ActivityAction, startActivityAsync } from "expo-intent-launcher";
import {
  getAvailableVoicesAsync,
  isSpeakingAsync,
  maxSpeechInputLength,
  speak as say,
  stop as silence,
} from "expo-speech";
import { Platform } from "react-native";
import { DeviceError } from "../deviceError";
import type { DeviceVoice, SpeechOrder } from "../host/hostProtocol";
import { cacheDirectory } from "../storage/addresses.native";
import { beat } from "./clock.native";
import { prepareOutput } from "./sound.native";

export const synthesisFolder = `${cacheDirectory}speech/`;

/** Counts what is said; a callback of an earlier one is not wanted any more. */
let current = 0;
/** iOS says nothing, and tells nobody, when it is given a voice that it lacks. */
let voicesOfIOS: Promise<Set<string>> | undefined;
let starting: Promise<unknown> = Promise.resolve();

export const speech = {
  async getAvailableVoices(): Promise<DeviceVoice[]> {
    const voices = await getAvailableVoicesAsync();
    return voices.map(({ identifier, name, language }) => ({ identifier, name, language }));
  },

  async synthesizeSpeech(_order: SpeechOrder): Promise<{ filePath: string }> {
    throw new DeviceError({ code: "missing", message: "The phone's voices make no files" });
  },

  speak(orders: readonly SpeechOrder[], onEnd: (error?: unknown) => void, onStart = () => {}): void {
    speech.stop();
    const own = current;
    const end = (error?: unknown) => {
      if (own === current) onEnd(error);
    };
    const begin = async () => {
      const known = Platform.OS === "ios" ? await identifiers() : undefined;
      // Without this, phones end the sound when the screen is off, and iOS also when the phone is muted.
      await prepareOutput();
      if (own !== current) return;
      // The system lines them up, and says them also while the app sleeps.
      for (const { text, voiceId, language, rate, pitch } of orders)
        say(text.slice(0, maxSpeechInputLength), {
          voice: voiceId && known?.has(voiceId) !== false ? voiceId : undefined,
          language,
          rate,
          pitch,
          onStart: () => {
            if (own === current) onStart();
          },
          onBoundary: beat,
          onDone: () => end(),
          onError: end,
        });
    };
    starting = begin().catch(end);
  },

  stop(): void {
    current += 1;
    void silence();
  },

  async isSpeaking(): Promise<boolean> {
    await starting;
    return isSpeakingAsync();
  },

  async openSettings(): Promise<boolean> {
    if (Platform.OS !== "android") return false;
    return startActivityAsync(ActivityAction.TTS_SETTINGS).then(
      () => true,
      () => false,
    );
  },
};

function identifiers(): Promise<Set<string>> {
  voicesOfIOS ??= getAvailableVoicesAsync().then((all) => new Set(all.map(({ identifier }) => identifier)));
  return voicesOfIOS;
}
