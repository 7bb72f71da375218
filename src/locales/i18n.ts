// Translates the app's texts. The keys are the English texts. They are looked up in the catalogue of the active
// language, then in the English one; a missing key is returned as it is.

import { getLocales } from "expo-localization";
import { useSyncExternalStore } from "react";
import { ConfigService } from "@/kit/settings/configService";
import { type Catalogue, catalogueLoaders, englishCatalogue } from "./catalogues";
import { type LanguageCode, languageOfLocale, languages } from "./languages";
import type { Labelled, TextKey } from "./textKey";

export type TextValues = Record<string, string | number>;
export type Translate = (key: TextKey, values?: TextValues) => string;

let catalogue: Catalogue = englishCatalogue;
let language = "";
/** The requested language. It becomes active as soon as its catalogue is loaded. */
let lastChosen = "";
/** A new function for each language, so that React re-renders what depends on `t`. */
let translate: Translate = makeTranslate();
const listeners = new Set<() => void>();

export const i18n = {
  t: ((key, values) => translate(key, values)) as Translate,

  /** Whether a text from elsewhere, such as a server's message, can be translated. */
  knows: (key: string): key is TextKey => Object.hasOwn(englishCatalogue, key),

  get language(): string {
    return language;
  },

  /** Switches to a language and stores the choice. Without a code, the device's language is used. */
  async changeLanguage(code?: string): Promise<void> {
    const chosen = code || languageDetectorPlugin.detect();
    if (!chosen) return;
    lastChosen = chosen;
    const loaded = isLanguageCode(chosen) ? await catalogueLoaders[chosen]() : englishCatalogue;
    // The user may have chosen another language while this one was loading.
    if (lastChosen !== chosen) return;
    // A detected language is not synced: on a new device it would override the language chosen on the user's other
    // devices.
    languageDetectorPlugin.cacheUserLanguage(chosen, !!code);
    language = chosen;
    catalogue = loaded;
    translate = makeTranslate();
    for (const listener of listeners) listener();
  },
};

/** For names that come from users, services or servers: translated if the catalogues know them, else as they are. */
export const translateIfKnown = (text: string): string => (i18n.knows(text) ? i18n.t(text) : text);

/** What an entry of a table or menu is called in the user's language. */
export const labelText = (entry: Labelled): string => (entry.isOwnName ? entry.label : i18n.t(entry.label));

/** `t` as a hook: re-renders the component when the language changes. */
export function useT(): Translate {
  return useSyncExternalStore(subscribe, () => translate);
}

function makeTranslate(): Translate {
  return (key, values) => fillIn(textOf(key), values);
}

function textOf(key: string): string {
  if (Object.hasOwn(catalogue, key)) return catalogue[key] ?? key;
  return Object.hasOwn(englishCatalogue, key) ? (englishCatalogue[key] ?? key) : key;
}

function fillIn(text: string, values?: TextValues): string {
  if (!values) return text;
  return text.replace(/\{\{([A-Za-z]+)\}\}/g, (placeholder, name: string) =>
    String(values[name] ?? placeholder),
  );
}

export const languageDetectorPlugin = {
  /** The stored language, or else the device's first one; "" if the device has none. */
  detect(): string {
    const stored = ConfigService.getReaderConfig("lang");
    if (stored) return stored;
    try {
      const { languageCode, regionCode } = getLocales()[0];
      return languageOfLocale(languageCode, regionCode);
    } catch (error) {
      console.error("Error reading language", error);
      return "";
    }
  },

  cacheUserLanguage(code: string, isChoice = true): void {
    if (ConfigService.getReaderConfig("lang") !== code) ConfigService.setReaderConfig("lang", code, isChoice);
  },
};

function isLanguageCode(code: string): code is LanguageCode {
  return languages.some((known) => known.code === code);
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
