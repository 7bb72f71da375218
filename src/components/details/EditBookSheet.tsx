// The form for editing a book's metadata and cover. It stays mounted when other sheets open above it.

import { useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { useStore } from "zustand";
import type { Book } from "@/kit/records/records";
import { trimSpecialCharacters } from "@/kit/text/textAnalysis";
import { useT } from "@/locales/i18n";
import { analyzeBookTitle } from "@/services/account/readerApi";
import { CoverUtil } from "@/services/library/coverUtil";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { SignInSheet } from "../account/SignInSheet";
import { Button } from "../base/Button";
import { Text } from "../base/Text";
import { LargeCover } from "../books/LargeCover";
import { AppSheet } from "../sheets/AppSheet";
import { FormTextField, useForm } from "../sheets/formFields";
import { useKeptForm } from "../sheets/loginVisit";
import { SheetButtons } from "../sheets/SheetButtons";
import { changeCover, deleteCover, exportCover, saveBookForm } from "./bookEditing";
import { applyMetadata, bookFields, bookFormOf } from "./bookForm";
import { reopenDraft, takeDraft } from "./drafts";
import { MetadataLookupSheet } from "./MetadataLookupSheet";

/**
 * Typed values and a cover from the look-up live in `form` and reach the book only through
 * handleConfirm. The cover buttons do not wait for that: they start their change when pressed, and
 * Cancel, which merely calls onClose, does not take it back.
 */
export function EditBookSheet({ book, onClose }: { book: Book; onClose: () => void }) {
  const t = useT();
  // A draft kept for this key goes before the values of the record, so text typed earlier is not
  // lost.
  const form = useForm(() => takeDraft(book.key) ?? bookFormOf(book));
  // A sync may change the book meanwhile, and what the form shows of it is then no edit.
  const [shown] = useState(book);
  // Subscribes to this one field, so typing in the others does not render the whole sheet again.
  // The handlers read form.getState() when they run and thus get the latest values.
  const pendingCover = useStore(form, (values) => values.pendingCover);
  const [isSaving, setSaving] = useState(false);
  const [isAnalyzing, setAnalyzing] = useState(false);
  const [isLookingUp, setLookingUp] = useState(false);
  // Holds only that the sign-in sheet is open, not which button led to it, so the action has to be
  // started again after signing in.
  const [isAsking, setAsking] = useState(false);
  // The inner function reads the form when it is called, so the draft gets the values of that
  // moment and not those of this render.
  useKeptForm(() => () => reopenDraft(book, form.getState()));

  /** Both actions need the account server, so they ask the user to sign in first. */
  const signedIn = (go: () => unknown) => (useManagerStore.getState().isAuthed ? go() : setAsking(true));
  // Replaces the typed title by the name from the reply. The messages from the loading one onwards
  // share an id, so that the outcome takes the place of the loading message.
  const handleAnalyzeTitle = async () => {
    const typed = form.getState().name.trim();
    if (!typed) return toast.error(t("Please enter book name"));
    const id = "analyze-title";
    setAnalyzing(true);
    toast.loading(t("Analyzing book title, please wait..."), { id });
    const reply = await analyzeBookTitle(typed);
    // Comes before the checks of the reply, so each exit below leaves the button usable again.
    setAnalyzing(false);
    // The error message is already visible.
    if (reply?.code !== 200) return toast.dismiss(id);
    // A reply without a name changes nothing, even if it has an author.
    const { name, author } = reply.data ?? {};
    if (!name) return toast.error(t("No metadata found"), { id });
    // Merges into the values as they are now, so other fields edited during the request survive.
    // If the reply has the name "Whales" but no author, the author in the form stays.
    form.setState((current) => ({ name, author: author || current.author }));
    toast.success(t("Analyzed successfully"), { id });
  };
  // After a successful save the button stays busy until the sheet is gone, which prevents a second
  // save. After a failure the sheet stays open with all values, ready for another try.
  const handleConfirm = async () => {
    setSaving(true);
    if (await saveBookForm(shown, form.getState())) onClose();
    else setSaving(false);
  };
  // Whatever the user has done last determines the cover. This discards a cover from an earlier look-up.
  const settleCover = async (change: Promise<boolean>) => {
    // A change that resolves to false leaves the cover from the look-up in place.
    if (await change) form.setState({ pendingCover: "" });
  };
  const pickCover = () =>
    settleCover(changeCover("modifying", (picture) => CoverUtil.saveCoverUri(book.key, picture)));
  const removeCover = () => settleCover(deleteCover(book.key));

  // The look-up gets the name without special characters, but the form keeps it as typed. What it
  // finds is applied to the form's current values, so it can still be edited or cancelled.
  return (
    <>
      <AppSheet title={t("Edit book")} height={680} isForm onDismiss={onClose}>
        <ScrollView contentContainerStyle={styles.form} keyboardShouldPersistTaps="handled">
          <View style={styles.cover}>
            <LargeCover book={book} source={pendingCover} width={110} height={160} />
            <View>
              <Button kind="icon" icon="edit-2" label={t("Change cover")} onPress={pickCover} />
              <Button kind="icon" icon="download" label={t("Save")} onPress={() => exportCover(book.key)} />
              <Button kind="icon" icon="trash-2" label={t("Delete")} onPress={removeCover} />
            </View>
          </View>
          {bookFields.map(([field, title, placeholder = title]) => (
            <View key={field}>
              <Text style={styles.title}>{t(title)}</Text>
              <View style={styles.row}>
                <FormTextField
                  form={form}
                  name={field}
                  placeholder={t(placeholder)}
                  multiline={field === "description"}
                  numberOfLines={field === "description" ? 4 : 1}
                  style={styles.field}
                />
                {field === "name" && (
                  <Button
                    icon="zap"
                    label={t("Analyze")}
                    isBusy={isAnalyzing}
                    onPress={() => signedIn(handleAnalyzeTitle)}
                  />
                )}
              </View>
            </View>
          ))}
        </ScrollView>
        <SheetButtons>
          <Button label={t("Get metadata")} onPress={() => signedIn(() => setLookingUp(true))} />
          <Button label={t("Cancel")} onPress={onClose} />
          <Button kind="primary" label={t("Confirm")} isBusy={isSaving} onPress={handleConfirm} />
        </SheetButtons>
      </AppSheet>
      {isAsking && <SignInSheet onClose={() => setAsking(false)} />}
      {isLookingUp && (
        <MetadataLookupSheet
          name={trimSpecialCharacters(form.getState().name)}
          author={form.getState().author}
          onApply={(metadata) => form.setState((current) => applyMetadata(current, metadata))}
          onDismiss={() => setLookingUp(false)}
        />
      )}
    </>
  );
}

/**
 * minWidth: 0 lets a text field shrink, so the button beside the name stays within the row.
 * textAlignVertical keeps the text of the four-line description at the top on Android.
 */
const styles = StyleSheet.create({
  form: { paddingHorizontal: 20, paddingBottom: 8, gap: 12 },
  // The free space at the start balances the buttons' width, which centres the cover.
  cover: { flexDirection: "row", alignItems: "center", justifyContent: "center", gap: 8, paddingStart: 52 },
  title: { fontSize: 12, opacity: 0.6, marginBottom: 4 },
  row: { flexDirection: "row", alignItems: "center" },
  field: { flex: 1, minWidth: 0, textAlignVertical: "top" },
});
