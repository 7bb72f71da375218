// Every text that the app shows: looked up by its English wording in the catalogue of the active language, then in the
// English one. A key that neither holds is shown as it is.

import { getLocales } from "expo-localization";
import { useSyncExternalStore } from "react";
import { ConfigService } from "@/kit/settings/configService";
import { type Catalogue, catalogueLoaders, englishCatalogue } from "./catalogues";
import { type LanguageCode, languageOfLocale, languages } from "./languages";

export type TextValues = Record<string, string | number>;
export type Translate = (key: string, values?: TextValues) => string;

let catalogue: Catalogue = englishCatalogue;
let language = "";
/** It becomes the active one when its texts are there. */
let lastChosen = "";
/** Made anew with each language, so that what was drawn with the old one is drawn again. */
let translate: Translate = makeTranslate();
const listeners = new Set<() => void>();

export const i18n = {
  t: ((key, values) => translate(key, values)) as Translate,

  /** Whether a text from outside is one that `t` translates. */
  knows: (key: string): boolean => Object.hasOwn(englishCatalogue, key),

  get language(): string {
    return language;
  },

  /** Makes a language the active one and stores the choice; without a code the device's own is found out. */
  async changeLanguage(code?: string): Promise<void> {
    const chosen = code || languageDetectorPlugin.detect();
    if (!chosen) return;
    lastChosen = chosen;
    const loaded = isLanguageCode(chosen) ? await catalogueLoaders[chosen]() : englishCatalogue;
    // A later choice may have come first.
    if (lastChosen !== chosen) return;
    // A language that was found out is no choice: on a new device it would win over that of the user's other ones.
    languageDetectorPlugin.cacheUserLanguage(chosen, !!code);
    language = chosen;
    catalogue = loaded;
    translate = makeTranslate();
    for (const listener of listeners) listener();
  },
};

/** `t` for a component, which is drawn again when the language changes. */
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
  /** The stored language, else that of the device's first locale; empty when the device names none. */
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
