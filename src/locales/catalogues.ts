// The text catalogues. Only English comes with the app's first script; each other one is fetched when it is chosen.

import english from "./en.json";
import type { LanguageCode } from "./languages";

export type Catalogue = Readonly<Record<string, string>>;

export const englishCatalogue: Catalogue = english;

export const catalogueLoaders: Record<LanguageCode, () => Promise<Catalogue>> = {
  en: async () => english,
  zhCN: () => import("./zhCN.json").then(textsOf),
  slSI: () => import("./slSI.json").then(textsOf),
  zhTW: () => import("./zhTW.json").then(textsOf),
  ja: () => import("./ja.json").then(textsOf),
  ko: () => import("./ko.json").then(textsOf),
  fr: () => import("./fr.json").then(textsOf),
  de: () => import("./de.json").then(textsOf),
  es: () => import("./es.json").then(textsOf),
  it: () => import("./it.json").then(textsOf),
  pt: () => import("./pt.json").then(textsOf),
  ru: () => import("./ru.json").then(textsOf),
  ar: () => import("./ar.json").then(textsOf),
  hi: () => import("./hi.json").then(textsOf),
  id: () => import("./id.json").then(textsOf),
  tr: () => import("./tr.json").then(textsOf),
  vi: () => import("./vi.json").then(textsOf),
  th: () => import("./th.json").then(textsOf),
  nl: () => import("./nl.json").then(textsOf),
  pl: () => import("./pl.json").then(textsOf),
  sv: () => import("./sv.json").then(textsOf),
  ms: () => import("./ms.json").then(textsOf),
};

/** Bundlers disagree on where the content of a JSON module stands. */
function textsOf(module: object): Catalogue {
  return "default" in module ? (module.default as Catalogue) : (module as Catalogue);
}
