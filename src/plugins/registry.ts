// Finds a service's adapter by its key. The adapters themselves load when the first of their kind is called.

import type { PluginConfig, PluginVoice } from "@/kit/records/records";
import type { TextKey } from "@/locales/textKey";
import { isTranslatorKey, isVoiceKey, nearestSpeed } from "./catalogue";
import { pluginClipKey, saveTTSAudio } from "./clips";
import { type HttpClient, httpClient, ServiceAnswer, ServiceRefusal, strictClient } from "./serviceHttp";

/** `config` holds the service's keys too: see `withSecrets`. */
export interface TranslationPlugin {
  /** Rejects when there is no translation. */
  translate(
    text: string,
    from: string,
    to: string,
    client: HttpClient,
    config: PluginConfig,
  ): Promise<string>;
}

export interface VoicePlugin {
  /** Requests the audio even if it is cached, and resolves with the file's address. */
  getAudioPath(text: string, speed: number, config: PluginConfig, signal?: AbortSignal): Promise<string>;
  getTTSVoice(config: PluginConfig): Promise<PluginVoice[]>;
}

export function getBuiltinTranslation(key: string): TranslationPlugin | undefined {
  if (!isTranslatorKey(key)) return undefined;
  return {
    async translate(text, from, to, client, config) {
      const { translators } = await import("./translators/translators");
      return translators[key]({ text, from, to, config, send: strictClient(client, config) });
    },
  };
}

export const noSound: TextKey = "The voice has sent nothing that can be played. Please select another one.";

export function getVoicePlugin(key: string, client = httpClient): VoicePlugin | undefined {
  if (!isVoiceKey(key)) return undefined;
  const load = async () => (await import("./voices/voiceServices")).voiceServices[key];
  return {
    async getAudioPath(text, speed, config, signal) {
      const { speak, extension } = await load();
      const send = strictClient((wanted) => client({ ...wanted, signal }), config);
      const bytes = await speak({ text, speed: nearestSpeed(key, speed || 1), config, send });
      if (bytes.length === 0) throw new Error(noSound);
      // Some services report errors as JSON with status 200. No audio file begins with "{".
      if (bytes[0] === "{".charCodeAt(0)) throw new ServiceRefusal(new ServiceAnswer(200, "", bytes));
      return saveTTSAudio(`${pluginClipKey(text, speed, key, config)}.${extension}`, bytes);
    },
    async getTTSVoice(config) {
      const { title, voices } = await load();
      const offered = await voices({ config, send: strictClient(client, config) });
      return offered.map(({ label, fields, ...voice }) => ({
        ...voice,
        displayName: `${title} - ${label}`,
        plugin: key,
        config: { ...config, ...(fields ?? { voiceName: voice.name }) },
      }));
    },
  };
}
