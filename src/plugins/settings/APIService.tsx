// The settings page of the translation and speech services that the user has keys for.

import { useEffect, useState } from "react";
import { SettingsPage } from "@/components/settings/SettingsPage";
import { type PickerRequest, SearchablePickerSheet } from "@/components/sheets/SearchablePickerSheet";
import type { PluginRecord } from "@/kit/records/records";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { deletePlugin, withSecrets } from "@/services/records/pluginRecords";
import { toast } from "@/services/toast";
import { usePluginStore } from "@/stores/pluginStore";
import { useReaderStore } from "@/stores/readerStore";
import { parseConfig } from "../answers/aiModels";
import { getBuiltinPluginCatalog, getBuiltinPluginDefinition } from "../catalogue";
import { AddedList } from "./AddedList";
import { type ServiceDraft, ServiceForm } from "./ServiceForm";
import { inOwnLanguage, lacksKey, pluginName } from "./servicePlugins";
import { useKeyless } from "./useKeyless";

/**
 * Each entry serves twice: `type` picks the catalogue entries and stored records of that kind, and
 * the whole object goes to `AddedList` as its texts. `as const` keeps the texts as literals, so
 * that they pass as text keys.
 */
const kinds = [
  {
    type: "translation",
    title: "Added translation APIs",
    none: "No translation APIs added yet",
    add: "Add translation API",
    select: "Select translation API",
  },
  {
    type: "voice",
    title: "Added TTS APIs",
    none: "No TTS APIs added yet",
    add: "Add TTS API",
    select: "Select TTS API",
  },
] as const;

export function APIService() {
  const t = useT();
  const { plugins, fetchPlugins } = usePluginStore();
  const [picker, setPicker] = useState<PickerRequest | null>(null);
  const [draft, setDraft] = useState<ServiceDraft | null>(null);
  useEffect(() => void fetchPlugins(), [fetchPlugins]);

  // Opens the form for adding when `stored` is left out and for editing when it is given. A key
  // without a built-in definition opens nothing, because the form takes its fields from the
  // definition.
  const open = (key: string, stored?: ServiceDraft["stored"]) => {
    const definition = getBuiltinPluginDefinition(key);
    if (definition) setDraft({ definition, stored });
  };
  const add = (type: string, title: TextKey) => {
    // Services that are already in the store are left out, so one key cannot be added a second
    // time from here.
    const items = getBuiltinPluginCatalog()
      .filter((entry) => entry.type === type && !plugins.some(({ key }) => key === entry.key))
      .map(({ key, name, feature }) => ({
        id: key,
        label: inOwnLanguage(name),
        subLabel: inOwnLanguage(feature),
      }));
    // The item's id is the catalogue key, so the choice leads straight to an empty draft for that
    // service.
    setPicker({ title, items, onSelect: ({ id }) => open(id) });
  };
  const keyless = useKeyless(plugins, lacksKey);
  // `detail` stays undefined for a record without a built-in definition, since `pluginName` then
  // already shows its `displayName` and the row would repeat it.
  const rowOf = (record: PluginRecord) => ({
    key: record.key,
    name: pluginName(record),
    detail: getBuiltinPluginDefinition(record.key) && record.displayName,
    lacksKey: keyless.has(record.key),
    async edit() {
      // The config must parse before the form opens. The keys are joined to it only now, so the
      // form starts with them filled in.
      if (parseConfig(record)) open(record.key, await withSecrets(record.key, record.config));
      else toast.error(t("Failed to parse model configuration"));
    },
    async remove() {
      // The list is reloaded whether the deletion succeeds or fails, and `finally` passes the
      // original result on. A false result becomes a rejection, which `AddedList` reports as a
      // failed deletion.
      if (!(await deletePlugin(record.key).finally(fetchPlugins)))
        throw new Error("The record is still there");
      // The deleted service may have been the chosen translator, speech engine or source of the
      // voice, so the reader store has to read these choices again.
      const { fetchDefaultTranslator, fetchSpeechEngine, fetchSpeechVoice } = useReaderStore.getState();
      for (const fetchChoice of [fetchDefaultTranslator, fetchSpeechEngine, fetchSpeechVoice]) fetchChoice();
    },
  });

  return (
    <SettingsPage title="API service">
      {kinds.map((kind) => (
        <AddedList
          key={kind.type}
          texts={kind}
          rows={plugins.filter(({ type }) => type === kind.type).map(rowOf)}
          question="confirmDeletePlugin"
          onAdd={() => add(kind.type, kind.select)}
        />
      ))}
      {picker && <SearchablePickerSheet config={picker} onClose={() => setPicker(null)} />}
      {draft && <ServiceForm {...draft} onClose={() => setDraft(null)} />}
    </SettingsPage>
  );
}
