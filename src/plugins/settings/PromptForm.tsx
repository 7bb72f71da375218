// The form in which a task's prompt is changed. An empty one brings the default back.

import { useWindowDimensions } from "react-native";
import { Button } from "@/components/base/Button";
import { FormSheet } from "@/components/sheets/FormSheet";
import { FormTextField, useForm } from "@/components/sheets/formFields";
import { DefaultPrompts } from "@/kit/config/aiProviders";
import { ConfigService } from "@/kit/settings/configService";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { toast } from "@/services/toast";
import { type AiTask, promptOf } from "../answers/aiModels";

export function PromptForm({ task, title, onClose }: { task: AiTask; title: TextKey; onClose: () => void }) {
  const t = useT();
  // Half the window but at least 300: a window of 800 gives 400, one of 500 gives 300. The text
  // field takes 130 less, which leaves room for the rest of the sheet.
  const height = Math.max(300, useWindowDimensions().height / 2);
  const form = useForm(() => ({ prompt: promptOf(task) }));
  const save = () => {
    const { prompt } = form.getState();
    // A prompt of nothing but spaces is stored as an empty one, any other exactly as typed, with
    // its outer spaces and line breaks. The setting's name is built from the task, as in
    // `aiDictPrompt`.
    ConfigService.setReaderConfig(`${task}Prompt`, prompt.trim() && prompt);
    onClose();
    toast.success(t("Change successful"));
  };
  // Changes only the text in the form. The stored prompt stays until the user saves.
  const reset = <Button label={t("Reset")} onPress={() => form.setState({ prompt: DefaultPrompts[task] })} />;
  return (
    <FormSheet {...{ title, height, onClose }} isNew={false} aside={reset} onSave={save}>
      <FormTextField
        form={form}
        name="prompt"
        multiline
        aria-label={t(title)}
        style={{ height: height - 130, textAlignVertical: "top" }}
      />
    </FormSheet>
  );
}
