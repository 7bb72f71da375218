// The note editor, for a new note on the selected text or for an existing one. It opens over a book and over the list
// of notes.

import { useTheme } from "expo-router/react-navigation";
import { type Ref, useEffect, useRef, useState } from "react";
import { StyleSheet, type TextInput, useWindowDimensions, View } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { dangerColor } from "@/components/base/themes";
import { HighlightPicker } from "@/components/notes/HighlightPicker";
import { AppSheet } from "@/components/sheets/AppSheet";
import { FormTextField, useForm } from "@/components/sheets/formFields";
import type { Note } from "@/kit/records/records";
import { getNoteHighlightValue } from "@/kit/settings/highlightSettings";
import { getHighlightValue } from "@/kit/text/highlightUtil";
import { formatTextAsPlainText } from "@/kit/text/textConversion";
import { useT } from "@/locales/i18n";
import { currentReader } from "@/services/library/currentReader";
import { copyText } from "@/services/passText";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { ReaderTheme } from "../ReaderTheme";
import { withOpacity } from "../readerColors";
import { addNote, deleteNote, updateNote } from "./notes";

/**
 * The collapsed sheet's height, which NoteSheet uses twice: AppSheet gets it as the height to open
 * at, and the frame inside is limited by it. Both uses have to agree, or the buttons at the foot
 * of the editor could end up below the visible part.
 */
const height = 450;
/**
 * Taken off the limit of the frame for the strip above the content. In a window 800 high the
 * collapsed frame is at most 450 - 24 = 426 high, in one 400 high at most 400 - 24 = 376.
 */
const handleHeight = 24;

/**
 * Mounts the editor only while its name is the current sheet, so its state starts afresh at each
 * opening. The reader's theme is put around it only while a reader is open; over the list of notes
 * the surrounding theme applies.
 */
export function AddNoteSheet() {
  const isShown = useManagerStore((state) => state.currentSheet === "addNoteSheet");
  if (!isShown) return null;
  if (!currentReader()) return <NoteSheet />;
  return (
    <ReaderTheme>
      <NoteSheet />
    </ReaderTheme>
  );
}

/**
 * Clears the current sheet only if it is still this one. A dismissal that arrives after another
 * sheet has taken its place must not close that other sheet.
 */
function close(): void {
  const { currentSheet, setCurrentSheet } = useManagerStore.getState();
  if (currentSheet === "addNoteSheet") setCurrentSheet("");
}

function NoteSheet() {
  const t = useT();
  const window = useWindowDimensions();
  const note = useReaderStore((state) => state.currentSelectedNote);
  const [isExpanded, setExpanded] = useState(false);
  const field = useRef<TextInput>(null);
  // A ref, because changing it needs no new render. It records that the first opening has been
  // handled, whether or not that one focused the field.
  const isFocused = useRef(false);
  const open = (isWhole: boolean) => {
    // Lifts the height limit of the frame while the sheet is fully expanded, and brings it back
    // when the sheet returns to its lower height.
    setExpanded(isWhole);
    // An existing note opens for reading, without the on-screen keyboard.
    if (!isFocused.current && !note?.notes) field.current?.focus();
    // Set even if the field was not focused, so that expanding the sheet later does not bring up
    // the keyboard over a note that is being read.
    isFocused.current = true;
  };
  // Resets the selected note when the sheet unmounts, however it was closed, so that the next
  // opening does not start from this one's note.
  useEffect(() => () => void useReaderStore.getState().setCurrentSelectedNote(""), []);
  return (
    <AppSheet
      title={t("Note")}
      isTitleHidden
      height={height}
      canExpand
      isForm
      onOpen={open}
      onDismiss={close}
    >
      {/* The sheet's content is as high as its upper snap point, so it is limited to the visible part here. */}
      <View
        style={[styles.frame, !isExpanded && { maxHeight: Math.min(height, window.height) - handleHeight }]}
      >
        <Editor key={note?.key} note={note} field={field} />
      </View>
    </AppSheet>
  );
}

/**
 * NoteSheet gives this component the note's key, so another note mounts a new editor. Without
 * that, the quote, text and style below would stay those of the previous note, as their initial
 * values are computed only once.
 */
function Editor({ note, field }: { note: Note | null; field: Ref<TextInput> }) {
  const t = useT();
  const { colors } = useTheme();
  // Fixed at mounting, so a later change of the selection in the store does not alter the quote on
  // display, which is also what Copy passes on.
  const [quote] = useState(() => formatTextAsPlainText(note?.text ?? useReaderStore.getState().selectedText));
  const form = useForm(() => ({ text: note?.notes ?? "" }));
  const [style, setStyle] = useState(() =>
    note ? getHighlightValue(note.color ?? "") : getNoteHighlightValue(),
  );
  const [isBusy, setBusy] = useState(false);

  /** Keeps the editor open until the text is saved. */
  const write = async (start: () => Promise<boolean>) => {
    // Confirm and Delete share this state, so neither starts a second write once the busy state is
    // rendered. Cancel does not go through here and still closes the sheet.
    if (isBusy) return;
    setBusy(true);
    // Remembered before the wait, to be compared with the reader that is open afterwards.
    const reader = currentReader();
    const isDone = await start();
    // Another book may have its own editor open by now.
    if (currentReader() !== reader) return;
    // After a failure the sheet stays open with the typed text, and the buttons work again for
    // another try.
    if (isDone) close();
    else setBusy(false);
  };
  const confirm = () =>
    write(() => {
      // Read at the moment of the press, so it is the latest text.
      const { text } = form.getState();
      return note
        ? updateNote(note, style, text)
        : addNote(useManagerStore.getState().currentBook, style, text);
    });

  return (
    <View style={styles.editor}>
      <Text numberOfLines={3} style={[styles.quote, { borderColor: colors.text }]}>
        {quote}
      </Text>
      <FormTextField
        form={form}
        name="text"
        ref={field}
        multiline
        placeholder={t("Enter your thoughts")}
        placeholderTextColor={withOpacity(String(colors.text), 0.5)}
        autoCapitalize="sentences"
        style={styles.field}
      />
      <HighlightPicker value={style} onValueChange={setStyle} textColor={colors.text} />
      <View style={styles.buttons}>
        {note && (
          <Button label={t("Delete")} color={dangerColor} onPress={() => write(() => deleteNote(note))} />
        )}
        <Button label={t("Cancel")} color={colors.text} onPress={close} />
        <Button label={t("Copy")} color={colors.text} onPress={() => copyText(quote)} />
        <Button kind="primary" label={t("Confirm")} onPress={confirm} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { flex: 1 },
  editor: { flex: 1, gap: 10, paddingHorizontal: 20, paddingVertical: 12 },
  quote: { flexShrink: 0, fontSize: 15, opacity: 0.8, borderStartWidth: 2, paddingStart: 10 },
  field: { flex: 1, textAlignVertical: "top" },
  buttons: { flexDirection: "row", flexWrap: "wrap", justifyContent: "flex-end", columnGap: 2 },
});
