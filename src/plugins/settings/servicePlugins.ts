// What the form of a translation or speech service starts with, and how it is saved.

import type { PluginConfig, PluginRecord, PluginVoice } from "@/kit/records/records";
import { secretFields } from "@/kit/settings/secretFields";
import { setting } from "@/kit/settings/setting";
import { isLocalAddress } from "@/kit/util/serverAddress";
import { i18n } from "@/locales/i18n";
import { savePlugin, withSecrets } from "@/services/records/pluginRecords";
import { toast } from "@/services/toast";
import { usePluginStore } from "@/stores/pluginStore";
import {
  type BuiltinPluginDefinition,
  createBuiltinVoicePluginRecord,
  getBuiltinPluginDefinition,
} from "../catalogue";
import { getVoicePlugin } from "../registry";
import { getPluginRequestError } from "../serviceFailure";

/**
 * Any language setting that begins with "zh" gets the Chinese text, all others the English one.
 */
export const inOwnLanguage = ({ en, zhCN }: { en: string; zhCN: string }): string =>
  setting("lang").startsWith("zh") ? zhCN : en;

/**
 * A built-in service is named by its definition in the current language, whatever name the record
 * holds. Other records show their stored name or, if it is empty, their key.
 */
export function pluginName({ key, displayName }: PluginRecord): string {
  const definition = getBuiltinPluginDefinition(key);
  return definition ? inOwnLanguage(definition.name) : displayName || key;
}

/** A default in brackets is only a hint. */
export function startValues(
  { defaultConfig }: BuiltinPluginDefinition,
  stored: PluginConfig = {},
): Record<string, string> {
  // Goes through the definition's fields, so stored settings that it does not name are not taken
  // over. A stored empty text stays empty, since `??` replaces only missing values.
  const fields = Object.entries(defaultConfig);
  return Object.fromEntries(
    fields.map(([name, usual]) => [name, stored[name] ?? (usual.includes("[") ? "" : usual)]),
  );
}

/**
 * Only `apiKey` can ever be optional: for one named service, or where `baseUrl` is a local
 * address.
 */
const isOptional = ({ key }: BuiltinPluginDefinition, { baseUrl }: PluginConfig, field: string): boolean =>
  field === "apiKey" && (key === "libre-translate-plugin" || isLocalAddress(baseUrl));

export async function lacksKey({ key, config: stored }: PluginRecord): Promise<boolean> {
  const definition = getBuiltinPluginDefinition(key);
  if (!definition) return false;
  // The record itself may come without keys, so those stored on this device are added before the
  // check.
  const config = await withSecrets(key, stored);
  return secretFields.plugins.some(
    (field) => field in definition.defaultConfig && !config[field] && !isOptional(definition, config, field),
  );
}

/** Whether it is stored; either way the user has been told. */
export async function saveService(
  definition: BuiltinPluginDefinition,
  typed: Record<string, string>,
  isNew: boolean,
): Promise<boolean> {
  // Trimming comes before the check, so a field with only spaces counts as empty. The trimmed
  // values are also the ones that are stored.
  const config = Object.fromEntries(Object.entries(typed).map(([name, text]) => [name, text.trim()]));
  if (Object.entries(config).some(([name, text]) => !text && !isOptional(definition, config, name))) {
    toast.error(i18n.t("Please fill in all required fields"));
    return false;
  }
  // The voices are fetched before anything is stored, so a failure here leaves the existing record
  // as it was. Null stops the save, whereas the empty list of a service without voices is truthy
  // and lets it go on.
  const voices = await fetchVoices(definition.key, config);
  if (!voices) return false;
  if (!(await savePlugin(createBuiltinVoicePluginRecord(definition, config, voices), isNew))) {
    toast.error(i18n.t("Operation failed"));
    return false;
  }
  // The store is reloaded before this returns, so the list is up to date when the form closes.
  await usePluginStore.getState().fetchPlugins();
  toast.success(i18n.t(isNew ? "Addition successful" : "Update successful"));
  // Adding a service does not select it, so the user is told where to do that. A change needs no
  // such hint.
  if (isNew && definition.type === "translation") {
    toast.plain(i18n.t("You need to go to Setting->Thirdparty service to set this API for translation."));
  } else if (isNew) {
    const next =
      "You need to go to Setting->Reading options->Select TTS voice->Custom voices to set this API for TTS.";
    toast.plain(i18n.t(next), { id: "ttsApiGuide", duration: 8_000 });
  }
  return true;
}

/** Runs at every save, since each voice's record contains the service's settings. Null after a failure. */
async function fetchVoices(key: string, config: PluginConfig): Promise<PluginVoice[] | null> {
  const service = getVoicePlugin(key);
  if (!service) return [];
  const id = toast.loading(i18n.t("Voice loading, please wait..."), { id: "fetchTTSVoices" });
  try {
    const voices = await service.getTTSVoice(config);
    if (voices.length > 0) return voices;
    // Thrown inside the `try` on purpose: an empty list takes the same path as a failed request
    // and is reported to the user.
    throw new Error("The service offers no voices");
  } catch (error) {
    console.error("Error fetching TTS voices:", error);
    toast.error(getPluginRequestError(key, error), { duration: 6_000 });
  } finally {
    // Runs after the successful return as well as after a failure, so the loading toast never
    // stays behind.
    toast.dismiss(id);
  }
  return null;
}
