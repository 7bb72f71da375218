// Lists the voices of the device, the account server and the user's services in one format.

import { getLocales } from "expo-localization";
import { speech } from "@/device/sound/speech";
import type { ServerVoice } from "@/kit/config/voices/serverVoices";
import type { PluginConfig, PluginRecord } from "@/kit/records/records";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { getServerVoices } from "@/services/account/readerApi";
import { refusalText } from "@/services/account/sessionClient";
import { configOf, voicesOf } from "@/services/records/pluginRecords";
import { OFFICIAL_ENGINE, SYSTEM_ENGINE } from "../player/clipList";

/** Status codes of an account server that has no speech program or cannot be reached. */
const NO_VOICES = [501, 503];

export interface Voice {
  /** The value of the setting `speechVoice`. */
  identifier: string;
  /** The value of the setting `speechEngine`. */
  engine: string;
  name: string;
  language: string;
  gender?: string;
  /** The service or model that it belongs to, shown before its name in lists. */
  family?: string;
  /** The configuration for the service's adapter, without its API keys. */
  config?: PluginConfig;
}

export const noDeviceVoices: TextKey =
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

/** The voices that the server offers now. If there are none, `onFailure` gets the translated reason. */
export async function serverVoices(onFailure?: (reason: string) => void): Promise<readonly Voice[]> {
  const reply = await getServerVoices();
  if (reply.code === 200 && reply.data) return ofServer(reply.data.voices);
  // Servers that cannot list their voices have the ones that all servers used to have.
  if (!NO_VOICES.includes(reply.code)) return formerVoices();
  onFailure?.(refusalText("Operation failed", reply));
  return [];
}

/** Voices of earlier versions. Servers still support them for users who have chosen one. */
export async function formerVoices(): Promise<readonly Voice[]> {
  try {
    const { AzureTTSVoiceList, OfficialVoiceList } = await import("@/kit/config/voices/serverVoices");
    return [...ofServer(OfficialVoiceList, "Kokoro"), ...ofServer(AzureTTSVoiceList, "Azure")];
  } catch (error) {
    console.error("Error getting voices:", error);
    return [];
  }
}

/** Returns [] if the device cannot list its voices. */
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

/** Splits names such as "Polly - Hans (de-DE) - Male". The gender is removed because the app shows it translated. */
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

/** For narrow places, which would cut off "Google Deutsch" after the vendor's name. */
export const shortName = (voice: Voice): Voice => ({
  ...voice,
  name: voice.name.replace(/^(eSpeak|Google|Microsoft) (?=.)/, ""),
});

export function nameWithGender({ name, gender }: Voice): string {
  if (!isSex(gender)) return name;
  return `${name} - ${i18n.t(gender === "female" ? "Female" : "Male")}`;
}

export const deviceLanguage = (): string => getLocales()[0]?.languageCode || "en";

/** The device's language first, then the others by language tag. */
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
