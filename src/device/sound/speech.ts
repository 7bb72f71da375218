// The device's own voices. On a computer the browser's voices speak directly, and those of espeak-ng, where the host
// finds it, speak to a file.

import { DeviceError } from "../deviceError";
import { callHost } from "../host/host";
import type { DeviceVoice, SpeechOrder } from "../host/hostProtocol";
import { cacheDirectory, files } from "../storage/files";
import { playSample } from "./audioPlayer";

export type { DeviceVoice, SpeechOrder };

/** Where `synthesizeSpeech` writes. Who asks for a file removes it. */
export const synthesisFolder = `${cacheDirectory}speech/`;

const browserVoices = () => globalThis.speechSynthesis?.getVoices() ?? [];
const browserVoice = (id: string) => browserVoices().find(({ voiceURI }) => voiceURI === id);

let counter = 0;
let talk = new AbortController();

export const speech = {
  async getAvailableVoices(): Promise<DeviceVoice[]> {
    const [ofHost] = await Promise.all([callHost<DeviceVoice[]>("speech/voices", {}), browserVoicesLoaded()]);
    const own = browserVoices().map(({ voiceURI, name, lang }) => ({
      identifier: voiceURI,
      name,
      language: lang.replace("_", "-"),
    }));
    return [...own, ...ofHost];
  },

  /** Rejects for a voice that can only speak directly. */
  async synthesizeSpeech(order: SpeechOrder): Promise<{ filePath: string }> {
    if (browserVoice(order.voiceId))
      throw new DeviceError({ code: "missing", message: "This voice makes no files" });
    counter += 1;
    const filePath = files.join(synthesisFolder, `${Date.now()}-${counter}.wav`);
    await callHost("speech/synthesize", { ...order, to: filePath });
    return { filePath };
  },

  /**
   * One after the other, in the place of what is being said. `onStart` is called when one can be heard, and `onEnd` after
   * each, never at once.
   */
  speak(orders: readonly SpeechOrder[], onEnd: (error?: unknown) => void, onStart = () => {}): void {
    speech.stop();
    void sayAll(orders, onEnd, onStart, talk.signal);
  },

  /** No callback of what it drops is called. */
  stop(): void {
    talk.abort();
    talk = new AbortController();
  },

  /** Whether what was begun is still being said. Nobody takes the voice away from a browser. */
  isSpeaking: async (): Promise<boolean> => true,

  /** Opens the system's settings for voices, and answers whether it has such a page. */
  openSettings: async (): Promise<boolean> => false,
};

async function sayAll(
  orders: readonly SpeechOrder[],
  onEnd: (error?: unknown) => void,
  onStart: () => void,
  signal: AbortSignal,
): Promise<void> {
  for (const order of orders) {
    const error = await say(order, onStart, signal).then(
      () => undefined,
      (reason) => reason,
    );
    if (signal.aborted) return;
    onEnd(error);
    // It may have ended the talk.
    if (signal.aborted) return;
  }
}

/** Rejects if nothing can be heard. */
async function say(order: SpeechOrder, onStart: () => void, signal: AbortSignal): Promise<void> {
  const made = await speech.synthesizeSpeech(order).catch(() => null);
  if (signal.aborted) return;
  if (!made && browserVoices().length === 0) throw noVoice();
  await new Promise<void>((resolve, reject) => {
    const end = (error?: unknown) => (error === undefined ? resolve() : reject(error));
    const silence = made
      ? playSample(made.filePath, (hasFailed) => end(hasFailed ? noVoice() : undefined))
      : utter(order, end, onStart);
    if (made) onStart();
    signal.addEventListener("abort", () => {
      silence();
      resolve();
    });
  });
}

const noVoice = () => new DeviceError({ code: "missing", message: "No voice can say this" });

function utter(
  { text, voiceId, language, rate, pitch }: SpeechOrder,
  onEnd: (error?: unknown) => void,
  onStart: () => void,
) {
  const utterance = new SpeechSynthesisUtterance(text);
  Object.assign(utterance, { voice: browserVoice(voiceId) ?? null, lang: language, rate, pitch });
  utterance.onstart = onStart;
  utterance.onend = () => onEnd();
  utterance.onerror = ({ error }) => onEnd(new Error(error));
  speechSynthesis.speak(utterance);
  // This also holds on to the utterance, whose end a browser forgets to tell once it is collected.
  return () => {
    utterance.onend = null;
    speechSynthesis.cancel();
  };
}

/** A browser lists its voices a moment after it is first asked, and says nothing when it has none. */
async function browserVoicesLoaded(): Promise<void> {
  if (!globalThis.speechSynthesis || browserVoices().length > 0) return;
  await new Promise((done) => {
    speechSynthesis.addEventListener("voiceschanged", done, { once: true });
    setTimeout(done, 500);
  });
}
