// The text catalogues. English is part of the main bundle; the others are loaded when their language is chosen.

import english from "./en.json";
import englishExtra from "./extra/en.json";
import type { LanguageCode } from "./languages";

export type Catalogue = Readonly<Record<string, string>>;

export const englishCatalogue: Catalogue = { ...english, ...englishExtra };

/** Loads a language's texts: the shared catalogue, and the additional texts of this app from `extra/`. */
export const catalogueLoaders: Record<LanguageCode, () => Promise<Catalogue>> = {
  en: async () => englishCatalogue,
  zhCN: () => join(import("./zhCN.json"), import("./extra/zhCN.json")),
  slSI: () => join(import("./slSI.json"), import("./extra/slSI.json")),
  zhTW: () => join(import("./zhTW.json"), import("./extra/zhTW.json")),
  ja: () => join(import("./ja.json"), import("./extra/ja.json")),
  ko: () => join(import("./ko.json"), import("./extra/ko.json")),
  fr: () => join(import("./fr.json"), import("./extra/fr.json")),
  de: () => join(import("./de.json"), import("./extra/de.json")),
  es: () => join(import("./es.json"), import("./extra/es.json")),
  it: () => join(import("./it.json"), import("./extra/it.json")),
  pt: () => join(import("./pt.json"), import("./extra/pt.json")),
  ru: () => join(import("./ru.json"), import("./extra/ru.json")),
  ar: () => join(import("./ar.json"), import("./extra/ar.json")),
  hi: () => join(import("./hi.json"), import("./extra/hi.json")),
  id: () => join(import("./id.json"), import("./extra/id.json")),
  tr: () => join(import("./tr.json"), import("./extra/tr.json")),
  vi: () => join(import("./vi.json"), import("./extra/vi.json")),
  th: () => join(import("./th.json"), import("./extra/th.json")),
  nl: () => join(import("./nl.json"), import("./extra/nl.json")),
  pl: () => join(import("./pl.json"), import("./extra/pl.json")),
  sv: () => join(import("./sv.json"), import("./extra/sv.json")),
  ms: () => join(import("./ms.json"), import("./extra/ms.json")),
};

async function join(...modules: Promise<object>[]): Promise<Catalogue> {
  // Depending on the bundler, an imported JSON module has its content under `default` or not.
  const texts = (await Promise.all(modules)).map((module) => ("default" in module ? module.default : module));
  return Object.assign({}, ...texts);
}
