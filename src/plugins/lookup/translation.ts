// Who translates a selection, and between which languages: the account server, the user's model or a service.

import { TransPluginList } from "@/kit/integrations/outsideApps";
import { ExtraTransLangList, TransLangList, type TransLanguage } from "@/kit/languages/transLangList";
import { interfaceLanguage } from "@/kit/settings/fullTranslationTarget";
import type { SettingKey } from "@/kit/settings/readerSettings";
import { isOn, setting } from "@/kit/settings/setting";
import { i18n } from "@/locales/i18n";
import { getTransStream } from "@/services/account/readerApi";
import { withSecrets } from "@/services/records/pluginRecords";
import { usePluginStore } from "@/stores/pluginStore";
import { fillPrompt } from "../answers/aiModels";
import type { Source } from "../answers/answerCycle";
import { fromOwnModel, fromServer } from "../answers/sources";
import { getBuiltinPluginDefinition } from "../catalogue";
import { getBuiltinTranslation } from "../registry";
import { getPluginRequestError } from "../serviceFailure";
import { type HttpClient, httpClient, NO_KEY } from "../serviceHttp";
import { lacksKey } from "../settings/servicePlugins";
import {
  getPluginDefaultTargetCode,
  getPluginLangEntries,
  resolvePluginLangCode,
} from "../translators/languageCodes";

/**
 * Picks who translates and describes that engine to its caller: the languages on offer, the
 * settings that keep a choice, the pair to start with, and a function that makes the source of an
 * answer. The user's model and the account server share languages identified by name and the same
 * two settings. A plugin brings its own list of codes and has separate settings, because codes of
 * one service may mean nothing to another.
 */
export interface LanguagePair {
  source: string;
  target: string;
}

export interface TranslationEngine {
  languages: readonly TransLanguage[];
  /** Where a choice is kept. */
  settings: Record<keyof LanguagePair, SettingKey>;
  start: LanguagePair;
  /** The account server, which also tells the text's language. */
  isServer?: boolean;
  translate: (text: string, pair: LanguagePair) => Source;
}

export function chosenEngine(): TranslationEngine {
  // With translation switched off this is empty, which falls through to the account server at the
  // end.
  const chosen = isOn("isEnableTrans") ? setting("defaultTranslator") : "";
  if (chosen === "custom-ai-trans-plugin") {
    return {
      ...byName(),
      translate(text, { source, target }) {
        const content = fillPrompt("aiTranslate", { from: source, to: target, text });
        return fromOwnModel("aiTranslate", [{ role: "user", content }]);
      },
    };
  }
  // A value from TransPluginList falls through to the account server as well; any other choice is
  // taken as a plugin's key.
  if (chosen && !TransPluginList.some(({ value }) => value === chosen)) return pluginEngine(chosen);
  return {
    ...byName(),
    isServer: true,
    translate(text, { source, target }) {
      // Just this target is renamed, and only for the request: the pair and the saved setting keep
      // the English name that the language list uses.
      const to = target === "Traditional Chinese" ? "繁体中文" : target;
      return fromServer((onPiece, signal) => getTransStream(text, source, to, onPiece, signal));
    },
  };
}

/**
 * Without a saved target the interface language is used, so a first translation needs no choice.
 */
function byName(): Omit<TranslationEngine, "translate"> {
  return {
    languages: [...TransLangList, ...ExtraTransLangList],
    settings: { source: "transSourceLang", target: "transTargetLang" },
    start: { source: setting("transSourceLang"), target: setting("transTargetLang") || interfaceLanguage() },
  };
}

function pluginEngine(key: string): TranslationEngine {
  const definition = getBuiltinPluginDefinition(key);
  // What the record holds wins over the built-in definition. An empty autoValue in the record
  // counts too, since only null and undefined are passed over. The record is read when the engine
  // is made and is not followed afterwards.
  const record = usePluginStore.getState().translationPlugins.find((plugin) => plugin.key === key);
  const plugin = {
    langList: record?.langList ?? definition?.langList,
    autoValue: record?.autoValue ?? definition?.autoValue ?? "",
  };
  const languages = getPluginLangEntries(plugin.langList).map(({ code, label }) => ({ value: code, label }));
  // The codes that were chosen last may be another service's.
  const known = (code: string) => (languages.some(({ value }) => value === code) ? code : "");
  // If "zh-CN" was saved and this list has no such code, known gives an empty string: the source
  // then starts with autoValue and the target with the list's default.
  return {
    languages,
    settings: { source: "pluginTransSource", target: "pluginTransTarget" },
    start: {
      source: known(setting("pluginTransSource")) || plugin.autoValue,
      target: known(setting("pluginTransTarget")) || getPluginDefaultTargetCode(plugin.langList),
    },
    // The first call only binds the text and the pair. The request starts when the returned source
    // is called, which resolves with a message on failure and with undefined after success or an
    // abort.
    translate: (text, pair) => async (onPiece, signal) => {
      const adapter = getBuiltinTranslation(key);
      // Without its record the service was deleted, perhaps on another device. Its usual address gets no text then.
      if (!adapter || !record) return i18n.t("Please select a thirdparty translator");
      try {
        // Checked before anything is sent. Throwing inside the try lets a missing key take the
        // same path to an explained message as a failed request.
        if (await lacksKey(record)) throw new Error(NO_KEY);
        const config = await withSecrets(key, record.config);
        const from = resolvePluginLangCode(plugin, pair.source, true);
        const to = resolvePluginLangCode(plugin, pair.target, false);
        // Puts the source's signal on each request that the adapter makes, so that aborting works
        // without the adapter knowing of it.
        const client: HttpClient = (wanted) => httpClient({ ...wanted, signal });
        // The adapter resolves with the finished translation, so there is one piece instead of a
        // stream.
        onPiece({ text: await adapter.translate(text, from, to, client, config) });
        return undefined;
      } catch (error) {
        // An abort also surfaces as an error here, but it is no failure to log or show.
        if (signal.aborted) return undefined;
        console.error("Error during plugin translation:", error);
        return getPluginRequestError(key, error);
      }
    },
  };
}
