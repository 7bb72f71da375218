// The settings page of the user's own AI models: which there are, and which of them does what.

import { Fragment, useEffect, useState } from "react";
import { StyleSheet } from "react-native";
import { Button } from "@/components/base/Button";
import { SectionTitle } from "@/components/settings/SectionTitle";
import { SettingsPage } from "@/components/settings/SettingsPage";
import { SettingsRows } from "@/components/settings/SettingsRows";
import { type PickerRequest, SearchablePickerSheet } from "@/components/sheets/SearchablePickerSheet";
import { AiProviderList } from "@/kit/config/aiProviders";
import { ConfigService } from "@/kit/settings/configService";
import { textAt } from "@/kit/util/dig";
import { translateIfKnown, useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import {
  type AiModelRecord,
  type AiTask,
  aiTasks,
  deleteModel,
  listModels,
  migrateAiModels,
  modelOfTask,
  parseConfig,
  readModel,
} from "../answers/aiModels";
import { AddedList } from "./AddedList";
import { type ModelDraft, ModelForm } from "./ModelForm";
import { lacksKey, providerOf } from "./modelList";
import { PromptForm } from "./PromptForm";
import { useKeyless } from "./useKeyless";

/**
 * Lists the user's AI models, lets them be added, edited and deleted, and assigns one to each
 * task. What is shown is a snapshot of the stored records and settings, so a change to them has to
 * be followed by a reload. The picker, the model form and the prompt form each open while their
 * piece of state is set. Adding a model passes through two of them: picking a provider in the
 * first fills the draft that opens the second.
 */
const taskTexts = {
  aiTranslate: {
    model: "AI translation model",
    select: "Select AI translation model",
    prompt: "AI translation prompt",
  },
  aiDict: {
    model: "AI dictionary model",
    select: "Select AI dictionary model",
    prompt: "AI dictionary prompt",
  },
  aiAssistance: {
    model: "AI assistance model",
    select: "Select AI assistance model",
    prompt: "AI assistance prompt",
  },
} as const;

const listTexts = { title: "Added AI models", none: "No AI models added yet", add: "Add new model" } as const;

/**
 * Reads the models and the assignments together, so that one reload brings both parts of the page
 * up to date after a deletion.
 */
const readPage = () => ({
  models: listModels(),
  tasks: aiTasks.map((task) => ({ task, model: modelOfTask(task) })),
});

export function AIService() {
  const t = useT();
  const [{ models, tasks }, setPage] = useState(readPage);
  const [picker, setPicker] = useState<PickerRequest | null>(null);
  const [draft, setDraft] = useState<ModelDraft | null>(null);
  const [prompted, setPrompted] = useState<AiTask | null>(null);
  const reload = () => setPage(readPage());
  // The first render shows what is stored already; the page is read again after the migration,
  // which may have changed the records. The void keeps the promise from being returned to React,
  // which accepts only a cleanup function from an effect.
  useEffect(() => void migrateAiModels().then(() => setPage(readPage())), []);

  const add = () =>
    setPicker({
      title: "Select provider",
      items: AiProviderList.map(({ id, name }) => ({ id, label: translateIfKnown(name) })),
      // Opens the form on a draft with the provider's usual endpoint filled in, or an empty one if
      // the provider names none. The draft has no recordKey, as no record exists yet.
      onSelect({ id }) {
        const endpoint = providerOf(id)?.defaultEndpoint ?? "";
        setDraft({ model: { providerId: id, endpoint, modelName: "", modelId: "", apiKey: "" } });
      },
    });
  const edit = async (record: AiModelRecord) => {
    const model = await readModel(record);
    // A record that cannot be read leaves the form closed and shows a message, so the user does
    // not edit an empty draft in its place.
    if (model) setDraft({ model, recordKey: record.key });
    else toast.error(t("Failed to parse model configuration"));
  };
  // The sheet's height grows with the list up to a limit: two models and "Not set" make 150 + 3 *
  // 55 = 315, and from six models on it stays at 500.
  const assign = (task: AiTask, current: string) =>
    setPicker({
      title: taskTexts[task].select,
      items: [
        { id: "", label: t("Not set") },
        ...models.map(({ key, displayName }) => ({ id: key, label: displayName })),
      ],
      current,
      snapPoint: Math.min(500, 150 + (models.length + 1) * 55),
      onSelect({ id }) {
        // The setting's name is built from the task, so aiDict is saved under "aiDictModel";
        // renaming a task would lose its assignment. "Not set" saves an empty id. The reload has
        // to come after this write, or it would read the old choice.
        ConfigService.setReaderConfig(`${task}Model`, id);
        reload();
        toast.success(t("Change successful"));
        const next =
          "You need to go to Setting->Thirdparty service to set custom AI model for translation/dictionary/assistance";
        // Assigning a model does not make it the translator or dictionary in use, so the user is
        // told where to choose that. Clearing an assignment needs no such hint.
        if (id) toast.plain(t(next), { id: "aiModelGuide" });
      },
    });
  const keyless = useKeyless(models, lacksKey);
  // The detail line names the provider, or gives its id where the configuration holds no name.
  const rows = models.map((record) => ({
    key: record.key,
    name: record.displayName,
    detail: translateIfKnown(
      textAt(parseConfig(record), "providerName") || textAt(parseConfig(record), "providerId"),
    ),
    lacksKey: keyless.has(record.key),
    edit: () => edit(record),
    // Rereads the page only once the deletion has resolved; sooner, the deleted model could still
    // be listed.
    remove: () => deleteModel(record.key).then(reload),
  }));

  return (
    <SettingsPage title="AI service">
      <AddedList texts={listTexts} rows={rows} question="confirmDeleteAiModel" onAdd={add} />
      <SectionTitle title="Model assignment" />
      {tasks.map(({ task, model }) => (
        <Fragment key={task}>
          <SettingsRows
            rows={[
              {
                title: taskTexts[task].model,
                value: model?.displayName ?? t("Not set"),
                isDimmed: !model,
                // A task without a model passes an empty id, which is the id of the "Not set"
                // entry.
                onPress: () => assign(task, model?.key ?? ""),
              },
            ]}
          />
          <Button
            label={t("Edit prompt")}
            aria-label={`${t("Edit prompt")}: ${t(taskTexts[task].prompt)}`}
            style={styles.prompt}
            onPress={() => setPrompted(task)}
          />
        </Fragment>
      ))}
      {picker && <SearchablePickerSheet config={picker} onClose={() => setPicker(null)} />}
      {draft && (
        <ModelForm
          {...draft}
          onClose={() => {
            setDraft(null);
            // The form reports that it closed, not whether it saved, so the page is read again in
            // either case.
            reload();
          }}
        />
      )}
      {prompted && (
        <PromptForm task={prompted} title={taskTexts[prompted].prompt} onClose={() => setPrompted(null)} />
      )}
    </SettingsPage>
  );
}

const styles = StyleSheet.create({ prompt: { alignSelf: "flex-start", marginStart: -14, marginTop: -10 } });
