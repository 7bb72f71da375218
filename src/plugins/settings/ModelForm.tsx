// The form in which an AI model is added or changed.

import { useState } from "react";
import { Keyboard } from "react-native";
import { Button } from "@/components/base/Button";
import { FormEntry, FormSheet } from "@/components/sheets/FormSheet";
import { FormTextField, useForm } from "@/components/sheets/formFields";
import { type PickerItem, SearchablePickerSheet } from "@/components/sheets/SearchablePickerSheet";
import { labelText, useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { type AiModel, saveModel } from "../answers/aiModels";
import { handleFetchModels, needsKey, providerOf } from "./modelList";

/**
 * The names are properties of `AiModel`, which lets one loop draw, trim and check them. The
 * provider has no field here, so it stays as the draft brought it.
 */
const fields = [
  { name: "apiKey", title: "API Key", hint: { label: "Enter your API Key" } },
  { name: "endpoint", title: "Endpoint", hint: { label: "https://api.example.com/v1", isOwnName: true } },
  { name: "modelName", title: "Model name", hint: { label: "Display name of the model" } },
  { name: "modelId", title: "Model ID", hint: { label: "e.g. gpt-4o, claude-sonnet-4-20250514" } },
] as const;

/**
 * What the caller passes to open the form: the values to start with and, for a change, the record
 * to write to.
 */
export interface ModelDraft {
  model: AiModel;
  /** A new one has none. */
  recordKey?: string;
}

export function ModelForm({ model, recordKey, onClose }: ModelDraft & { onClose: () => void }) {
  const t = useT();
  const form = useForm(() => model);
  // One state for both actions: "save" marks the whole sheet as busy, "fetch" only the button
  // beside it.
  const [busy, setBusy] = useState<"save" | "fetch" | null>(null);
  const [offered, setOffered] = useState<PickerItem[]>([]);
  // Works on a copy, so trimming does not change the text in the fields while the user is still
  // typing. A model ID of " gpt-4o " is checked and saved as "gpt-4o".
  const entered = () => {
    const typed = { ...form.getState() };
    for (const { name } of fields) typed[name] = typed[name].trim();
    return typed;
  };

  const save = async () => {
    const typed = entered();
    if (fields.some(({ name }) => !typed[name] && (name !== "apiKey" || needsKey(typed)))) {
      toast.error(t("Please fill in all required fields"));
      return;
    }
    setBusy("save");
    try {
      // Without a `recordKey` this adds a model, with one it changes that record.
      await saveModel(typed, recordKey);
      toast.success(t(recordKey ? "Update successful" : "Addition successful"));
      onClose();
    } catch (error) {
      console.error("Error saving AI model:", error);
      toast.error(t("Operation failed"));
      // After a failure the form stays open with what was typed, and must leave the busy state so
      // that the user can try again. After a success it closes instead.
      setBusy(null);
    }
  };
  const fetchModels = async () => {
    Keyboard.dismiss();
    setBusy("fetch");
    // Uses the values typed so far, saved or not. A failed request has already been shown and
    // yields an empty list, which keeps the picker closed.
    setOffered(await handleFetchModels(entered()));
    setBusy(null);
  };
  // Fills in both the ID that is sent and the display name. Nothing is stored until the user
  // saves.
  const onSelect = ({ id, label }: PickerItem) => form.setState({ modelId: id, modelName: label });

  return (
    <>
      <FormSheet
        title={recordKey ? "Edit AI model" : "Add AI model"}
        height={500}
        isNew={!recordKey}
        isBusy={busy === "save"}
        aside={
          !!providerOf(model.providerId)?.modelsEndpoint && (
            <Button label={t("Fetch models")} isBusy={busy === "fetch"} onPress={fetchModels} />
          )
        }
        onSave={save}
        onClose={onClose}
      >
        {fields.map(({ name, title, hint }) => (
          <FormEntry key={name} title={t(title)}>
            <FormTextField
              {...{ form, name }}
              aria-label={t(title)}
              placeholder={labelText(hint)}
              secureTextEntry={name === "apiKey"}
            />
          </FormEntry>
        ))}
      </FormSheet>
      {offered.length > 0 && (
        <SearchablePickerSheet
          config={{ title: "Select model", items: offered, onSelect }}
          onClose={() => setOffered([])}
        />
      )}
    </>
  );
}
