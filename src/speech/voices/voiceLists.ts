// The voices of the device, of the account server and of the user's services, in one shape.

import { getLocales } from "expo-localization";
import { speech } from "@/device/sound/speech";
import type { ServerVoice } from "@/kit/config/voices/serverVoices";
import type { PluginConfig, PluginRecord } from "@/kit/records/records";
import { i18n } from "@/locales/i18n";
import { getServerVoices } from "@/services/account/readerApi";
import { failureText } from "@/services/account/sessionClient";
import { configOf, voicesOf } from "@/services/records/pluginRecords";
import { OFFICIAL_ENGINE, SYSTEM_ENGINE } from "../player/clipList";

/** Of the account server: it has no program that speaks, or is away. */
const NO_VOICES = [501, 503];

export interface Voice {
  /** What the setting `speechVoice` holds. */
  identifier: string;
  /** What the setting `speechEngine` holds. */
  engine: string;
  name: string;
  language: string;
  gender?: string;
  /** What stands before its name in lists: the service that it comes from. */
  family?: string;
  /** What a service's adapter is called with, without its keys. */
  config?: PluginConfig;
}

/** A text key: where a computer's voices come from. */
export const noDeviceVoices =
  "Local voices come from the browser and from the program espeak-ng. Install espeak-ng to get some.";

const ofServer = (voices: readonly ServerVoice[], family?: string): Voice[] =>
  voices.map(({ name, gender, displayName, locale }) => ({
    identifier: name,
    engine: OFFICIAL_ENGINE,
    name: displayName,
    language: locale,
    gender,
    family,
  }));

/** Those that the server can speak with now. `onFailure` hears why there are none, in the user's language. */
export async function serverVoices(onFailure?: (reason: string) => void): Promise<readonly Voice[]> {
  const reply = await getServerVoices();
  if (reply.code === 200 && reply.data) return ofServer(reply.data.voices);
  // A server that does not tell has the voices that every one of them had once.
  if (!NO_VOICES.includes(reply.code)) return formerVoices();
  onFailure?.(failureText("Operation failed", reply));
  return [];
}

/** A server speaks for whoever has chosen one of these, too. */
export async function formerVoices(): Promise<readonly Voice[]> {
  try {
    const { AzureTTSVoiceList, OfficialVoiceList } = await import("@/kit/config/voices/serverVoices");
    return [...ofServer(OfficialVoiceList, "Kokoro"), ...ofServer(AzureTTSVoiceList, "Azure")];
  } catch (error) {
    console.error("Error getting voices:", error);
    return [];
  }
}

/** None when the device cannot list them. */
export async function deviceVoices(): Promise<Voice[]> {
  try {
    const voices = await speech.getAvailableVoices();
    return voices
      .filter(
        (voice, index) => voices.findIndex(({ identifier }) => identifier === voice.identifier) === index,
      )
      .map((voice) => ({ ...voice, name: voice.name || voice.identifier, engine: SYSTEM_ENGINE }));
  } catch (error) {
    console.error("Error getting voices:", error);
    return [];
  }
}

export function customVoices(records: readonly PluginRecord[]): Voice[] {
  return records.flatMap((record) =>
    voicesOf(record).map(({ name, displayName, locale, gender, config }) => ({
      identifier: name,
      engine: record.key,
      ...partsOfName(displayName || name, gender),
      language: locale || "unknown",
      gender,
      config: Object.keys(config).length > 0 ? config : configOf(record.config),
    })),
  );
}

/** Services call their voices "Polly - Hans (de-DE) - Male". The sex is told in the user's language, and once. */
function partsOfName(full: string, gender?: string): Pick<Voice, "family" | "name"> {
  const text = isSex(gender) ? full.replace(new RegExp(` - ${gender}\\b`, "i"), "") : full;
  const [family = "", ...rest] = text.split(" - ");
  return rest.length > 0 ? { family, name: rest.join(" - ") } : { name: text };
}

const isSex = (gender?: string) => gender === "female" || gender === "male";

export async function voicesOfEngine(
  engine: string,
  records: readonly PluginRecord[],
): Promise<readonly Voice[]> {
  if (engine === SYSTEM_ENGINE) return deviceVoices();
  return engine === OFFICIAL_ENGINE
    ? serverVoices()
    : customVoices(records.filter(({ key }) => key === engine));
}

/** For narrow places: of "Google Deutsch" no more than the maker's name could be read there. */
export const shortName = (voice: Voice): Voice => ({
  ...voice,
  name: voice.name.replace(/^(eSpeak|Google|Microsoft) (?=.)/, ""),
});

export function nameWithGender({ name, gender }: Voice): string {
  if (!isSex(gender)) return name;
  return `${name} - ${i18n.t(gender === "female" ? "Female" : "Male")}`;
}

export const deviceLanguage = (): string => getLocales()[0]?.languageCode || "en";

/** Those of the device's language first, as they come; then the others by their tags. */
export function sortLanguageList(
  voices: readonly Pick<Voice, "language">[],
  own = deviceLanguage(),
): string[] {
  const languages = [...new Set(voices.map(({ language }) => language))];
  const others = languages.filter((language) => !language.startsWith(own));
  return [
    ...languages.filter((language) => language.startsWith(own)),
    ...others.sort((a, b) => a.localeCompare(b)),
  ];
}
