// The files of spoken sentences. A clip is whole or not there.

import { files } from "@/device/storage/files";
import type { PluginConfig } from "@/kit/records/records";
import { getTTSAudioKey } from "@/kit/util/getTTSAudioKey";
import { TTS_CACHE_DIR } from "@/services/app/appSizes";

/** Answers the file's address. */
export async function saveTTSAudio(fileName: string, bytes: Uint8Array): Promise<string> {
  const path = files.join(TTS_CACHE_DIR, fileName);
  await files.write(path, new Uint8Array(bytes));
  return path;
}

/** The name of a service's clip, without its extension. A voice that is offered in many languages has a clip for each. */
export function pluginClipKey(text: string, speed: number, pluginKey: string, config: PluginConfig): string {
  const voiceName = [config.voiceName || config.voiceId, config.language].filter(Boolean).join(" ");
  return getTTSAudioKey(text, speed, { voiceIdentifier: pluginKey, voiceName });
}
