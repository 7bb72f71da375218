// The form in which a translation or speech service is added or changed: one field for each of its settings.

import { useState } from "react";
import { FormEntry, FormSheet } from "@/components/sheets/FormSheet";
import { FormTextField, useForm } from "@/components/sheets/formFields";
import type { PluginConfig } from "@/kit/records/records";
import { secretFields } from "@/kit/settings/secretFields";
import type { BuiltinPluginDefinition } from "../catalogue";
import { saveService, startValues } from "./servicePlugins";

/**
 * The definition decides which fields the form has, and `stored` whether it adds or changes a
 * service.
 */
export interface ServiceDraft {
  definition: BuiltinPluginDefinition;
  /** With its keys; a new service has none. */
  stored?: PluginConfig;
}

export function ServiceForm({ definition, stored, onClose }: ServiceDraft & { onClose: () => void }) {
  const form = useForm(() => startValues(definition, stored));
  const [isBusy, setBusy] = useState(false);
  // Each default setting gives a field, with its name as the title and its default as the
  // placeholder. A default that `startValues` leaves out is therefore still visible as a hint. The
  // sheet grows by 70 per field up to 560: three fields give 410, six would give 620 and are cut
  // off at 560.
  const fields = Object.entries(definition.defaultConfig);
  const save = async () => {
    setBusy(true);
    // The form closes only once the service is stored. Otherwise it stays open with the typed
    // values, and `saveService` has already told the user why.
    if (await saveService(definition, form.getState(), !stored).finally(() => setBusy(false))) onClose();
  };
  return (
    <FormSheet
      title={stored ? "Edit API" : "Add API"}
      height={Math.min(560, 200 + 70 * fields.length)}
      isNew={!stored}
      isBusy={isBusy}
      onSave={save}
      onClose={onClose}
    >
      {fields.map(([name, hint]) => (
        <FormEntry key={name} title={name}>
          <FormTextField
            {...{ form, name }}
            aria-label={name}
            placeholder={hint}
            secureTextEntry={secretFields.plugins.some((secret) => secret === name)}
          />
        </FormEntry>
      ))}
    </FormSheet>
  );
}
