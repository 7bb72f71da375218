// Lists the chapter parsers for TXT books. Users can add their own.

import { useEffect, useState } from "react";
import { StyleSheet } from "react-native";
import { ContentRegxConfig } from "@/kit/config/contentRegxConfig";
import { useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { Button } from "../base/Button";
import { EntryCard } from "../settings/EntryCard";
import { SectionTitle } from "../settings/SectionTitle";
import { SettingsPage } from "../settings/SettingsPage";
import { FormEntry, FormSheet } from "../sheets/FormSheet";
import { FormTextField, useForm } from "../sheets/formFields";
import { openConfirmSheet } from "../sheets/sheetRequests";
import { deleteParser, type ParserForm, regexOfParser, saveParser } from "./txtParsers";

/**
 * Shows the built-in patterns without edit or delete actions, then the user's own parsers with
 * both, and opens a sheet to add or change one. The state `form` drives that sheet: null keeps it
 * closed, a value without `oldName` starts a new parser, and one with `oldName` edits the parser
 * of that name. The names come from the manager store, while each pattern is looked up by name
 * during rendering. The sheet hands its values to `saveParser` and closes only when no fault comes
 * back.
 */
export function TxtParserPage() {
  const t = useT();
  const names = useManagerStore((state) => state.txtParserList);
  const [form, setForm] = useState<ParserForm | null>(null);
  // `void` drops the result of the call, because an effect may return nothing but a cleanup
  // function.
  useEffect(() => void useManagerStore.getState().fetchTxtParserList(), []);

  const remove = async (name: string) => {
    // Any falsy answer ends here, before anything is deleted.
    if (!(await openConfirmSheet(t("Confirm deletion"), "confirmDeleteTxtParser"))) return;
    deleteParser(name);
    toast.success(t("Removal successful"));
  };

  return (
    <>
      <SettingsPage title="TXT parser management">
        <SectionTitle title="Built-in parsers" />
        {ContentRegxConfig.map(({ label, regex }) => (
          <EntryCard key={label} name={t(label)} detail={fromLeft(regex)} />
        ))}
        <SectionTitle title="Added parsers" />
        {names.map((name) => (
          <EntryCard
            key={name}
            name={name}
            detail={fromLeft(regexOfParser(name))}
            onEdit={() => setForm({ name, oldName: name, regex: regexOfParser(name) })}
            onDelete={() => remove(name)}
          />
        ))}
        <Button icon="plus" label={t("Add TXT parser")} onPress={() => setForm({ name: "", regex: "" })} />
      </SettingsPage>
      {form && <ParserSheet start={form} onClose={() => setForm(null)} />}
    </>
  );
}

/** Unicode isolates keep regular expressions left-to-right in right-to-left languages. */
const fromLeft = (pattern: string) => pattern && `\u2066${pattern}\u2069`;

/**
 * The page mounts this only while `form` is set, so closing discards its state and the next
 * opening begins with the new `start`.
 */
function ParserSheet({ start, onClose }: { start: ParserForm; onClose: () => void }) {
  const t = useT();
  const form = useForm(() => start);
  // Adding passes no `oldName`, so this is true; editing "A" passes `oldName: "A"`, which stays
  // the same even when the name field is changed.
  const isNew = !start.oldName;
  const save = () => {
    const fault = saveParser(form.getState());
    // A fault is a text key for the toast. Returning before `onClose` keeps the sheet open, so the
    // user can correct the input.
    if (fault) {
      toast.error(t(fault));
      return;
    }
    onClose();
    toast.success(t(isNew ? "Parser added successfully" : "Modification successful"));
  };
  return (
    <FormSheet
      title={isNew ? "Add TXT parser" : "Edit TXT parser"}
      height={420}
      {...{ isNew, onClose }}
      onSave={save}
    >
      <FormEntry title={t("Parser name")}>
        <FormTextField form={form} name="name" placeholder={t("Please enter parser name")} />
      </FormEntry>
      <FormEntry title={t("Parser regex")}>
        <FormTextField
          form={form}
          name="regex"
          multiline
          aria-label={t("Parser regex")}
          placeholder={t("Regex example: ^(Chapter|Part|Book|CHAPTER|PART|BOOK)\\b.*$")}
          style={styles.regex}
        />
      </FormEntry>
    </FormSheet>
  );
}

/**
 * Android centres text vertically in a tall field unless it is aligned to the top.
 */
const styles = StyleSheet.create({ regex: { height: 120, textAlignVertical: "top" } });
