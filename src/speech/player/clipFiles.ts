// Generates the audio of a sentence with the engine that its node names. Clips of servers and services are cached and
// reused.

import { type SpeechOrder, speech } from "@/device/sound/speech";
import { files } from "@/device/storage/files";
import { isOn } from "@/kit/settings/setting";
import { base64ToArrayBuffer } from "@/kit/util/base64";
import { getFormatFromAudioPath } from "@/kit/util/getFormatFromAudioPath";
import { getTTSAudioKey } from "@/kit/util/getTTSAudioKey";
import { Refusal, type RefusalReason, reasonOf } from "@/kit/util/refusal";
import type { TextKey } from "@/locales/textKey";
import { pluginClipKey, saveTTSAudio } from "@/plugins/clips";
import { getVoicePlugin, noSound } from "@/plugins/registry";
import { NO_KEY } from "@/plugins/serviceHttp";
import { lacksKey } from "@/plugins/settings/servicePlugins";
import { getTTSAudio } from "@/services/account/readerApi";
import { ensureTTSCacheDir, TTS_CACHE_DIR } from "@/services/app/appSizes";
import { withSecrets } from "@/services/records/pluginRecords";
import { useManagerStore } from "@/stores/managerStore";
import { usePluginStore } from "@/stores/pluginStore";
import { useReaderStore } from "@/stores/readerStore";
import { customVoices } from "../voices/voiceLists";
import { OFFICIAL_ENGINE, type Remedy, type SpeechNode, SYSTEM_ENGINE } from "./clipList";

const QUOTA_USED_UP = 20009;
const voiceIsGone: TextKey = "This voice is no longer there. Please select another one.";

/**
 * Sends each sentence to the device, the server or a plugin, depending on its engine. For the
 * latter two a key is computed first, and `#kept` requests a clip only if the index has no file
 * under that key.
 */
export class ClipFiles {
  /** The cached files by key. */
  #index: Promise<Map<string, string>> | null = null;

  /** Returns null if the server's voices cannot be used now; the user has been told why. */
  async make(node: SpeechNode, isFirst: boolean, signal?: AbortSignal): Promise<string | null> {
    // The device is asked on each call: its clips bypass the index, and its failures are not
    // logged here.
    if (node.speechEngine === SYSTEM_ENGINE)
      return (await speech.synthesizeSpeech(toSpeechOrder(node))).filePath;
    try {
      // Without `await`, a rejection would leave the method past the `catch` and go unlogged.
      return await (node.speechEngine === OFFICIAL_ENGINE
        ? this.#ofServer(node, isFirst, signal)
        : this.#ofPlugin(node, signal));
    } catch (error) {
      if (!signal?.aborted) console.error("Error caching audio:", error);
      throw error;
    }
  }

  /** Removes a file that cannot be played, so that it is generated again. */
  async discard(path: string): Promise<void> {
    const index = await this.#scan();
    // The index is not keyed by path, hence the search. If the entry stayed, `#kept` would go on
    // returning the removed file.
    for (const [key, kept] of index) if (kept === path) index.delete(key);
    await files.remove(path);
  }

  async #ofServer(node: SpeechNode, isFirst: boolean, signal?: AbortSignal): Promise<string | null> {
    if (!ensureServerAllowed()) return null;
    const { text, language, voiceId, rate, pitch } = toSpeechOrder(node);
    // The normal pitch adds nothing to the voice identifier; a pitch of 1.2 adds `-1.2`.
    const own = pitch === 1 ? "" : `-${pitch}`;
    const key = getTTSAudioKey(text, rate, { voiceIdentifier: `official-ai-${language}-${voiceId}${own}` });
    return this.#kept(key, async () => {
      const reply = await getTTSAudio(text, language, voiceId, rate, pitch, isFirst, signal);
      // `#kept` does not store null, so the next call for this sentence asks the server again.
      if (reply?.code === QUOTA_USED_UP) return null;
      if (!reply?.data?.audio_base64) throw new Error(noSound);
      return saveServerAudio(key, reply.data.audio_base64);
    });
  }

  async #ofPlugin(node: SpeechNode, signal?: AbortSignal): Promise<string | null> {
    const { text, voiceId, rate, language } = toSpeechOrder(node);
    const engine = node.speechEngine;
    const plugin = getVoicePlugin(engine);
    const { ttsPlugins } = usePluginStore.getState();
    const record = ttsPlugins.find(({ key }) => key === engine);
    const named = customVoices(ttsPlugins).filter(
      (voice) => voice.engine === engine && voice.identifier === voiceId,
    );
    // A service may use one voice name for several languages.
    const voice = named.find((each) => each.language === language) ?? named[0];
    if (!plugin || !record || !voice) throw new Error(voiceIsGone);
    const config = await withSecrets(engine, voice.config);
    return this.#kept(pluginClipKey(text, rate, engine, config), async () => {
      // Checked only when a clip has to be generated, so cached clips can be used without a key.
      if (await lacksKey(record)) throw new Error(NO_KEY);
      return plugin.getAudioPath(text, rate, config, signal);
    });
  }

  async #kept(key: string, make: () => Promise<string | null>): Promise<string | null> {
    const index = await this.#scan();
    const path = index.get(key) ?? (await make());
    if (path) index.set(key, path);
    return path;
  }

  #scan(): Promise<Map<string, string>> {
    // Keeps the promise, not the map, so that calls made during the scan share it. If the scan
    // fails, those waiting get an empty map and generate their clips, and the next call scans
    // again.
    this.#index ??= scanTTSCache().catch((error) => {
      console.error("Error scanning TTS cache:", error);
      this.#index = null;
      return new Map();
    });
    return this.#index;
  }
}

async function scanTTSCache(): Promise<Map<string, string>> {
  await ensureTTSCacheDir();
  // Skips empty files, so that their sentences are generated again, and names that have no dot or
  // begin with one.
  const clips = (await files.list(TTS_CACHE_DIR)).filter(
    ({ name, size }) => size > 0 && name.indexOf(".") > 0,
  );
  // Cuts off only the last extension: `clip-1.2.mp3` gets the key `clip-1.2`.
  return new Map(
    clips.map(({ name }) => [name.slice(0, name.lastIndexOf(".")), files.join(TTS_CACHE_DIR, name)]),
  );
}

/**
 * Language and speed come from the reader store at the moment of the call, not from the node, so
 * the same node can give a different order later.
 */
export function toSpeechOrder({ speechText, speechVoice, speechPitch = 1 }: SpeechNode): SpeechOrder {
  const { speechLanguage, speechSpeed } = useReaderStore.getState();
  return {
    text: speechText,
    voiceId: speechVoice,
    language: speechLanguage,
    rate: speechSpeed,
    pitch: speechPitch,
  };
}

const remedies: Partial<Record<RefusalReason, Remedy>> = {
  busy: "time",
  outOfOrder: "time",
  tooLong: "otherText",
  missing: "otherText",
  other: "otherText",
};

const lacks: ReadonlySet<string> = new Set([voiceIsGone, NO_KEY]);

/**
 * A refusal whose reason is not in `remedies` needs the user. Any other error is expected to pass
 * with time, except the two in `lacks`, which are plain errors and known only by their message.
 */
export function remedyFor(error: unknown): Remedy {
  if (error instanceof Refusal) return remedies[reasonOf(error)] ?? "user";
  return error instanceof Error && lacks.has(error.message) ? "user" : "time";
}

/** While AI features are switched off, opens the sheet that asks for permission. */
export function ensureServerAllowed(): boolean {
  if (isOn("isDisableAI")) useManagerStore.getState().setCurrentSheet("allowThirdSheet");
  return !isOn("isDisableAI");
}

/** `audio` is a data URL. */
export function saveServerAudio(name: string, audio: string): Promise<string> {
  // For `data:audio/x-wav;base64,AAAA` the head is `data:audio/x-wav;`. The next line makes it
  // `data:audio.wav;`, so that the type reads like a file extension.
  const [head = "", data = ""] = audio.split("base64,");
  const format = getFormatFromAudioPath(head.replace(/\/(x-)?/, "."));
  // `#ofServer` passes its key as `name`, the same key that `scanTTSCache` gets by cutting off the
  // extension.
  return saveTTSAudio(`${name}.${format}`, new Uint8Array(base64ToArrayBuffer(data)));
}
