// Saves notes and highlights, and draws them in the page once they are stored. Each function returns whether that
// worked, and tells the user if it did not.

import { type Book, Note } from "@/kit/records/records";
import { formatHighlightValue, getHighlightValue, type HighlightValue } from "@/kit/text/highlightUtil";
import { formatTextAsPlainText } from "@/kit/text/textConversion";
import { i18n } from "@/locales/i18n";
import { exportNote } from "@/services/integrations/outsideServices";
import { DatabaseService } from "@/services/records/databaseService";
import { toast } from "@/services/toast";
import { useNoteStore } from "@/stores/noteStore";
import { useReaderStore } from "@/stores/readerStore";
import { WebViewUtil } from "../bridge/webViewUtil";
import { currentLocation } from "../messages/position";

/** Adds a note to the selected text. Without `notes` it is a highlight. */
export async function addNote(book: Book, style: HighlightValue, notes = ""): Promise<boolean> {
  const reader = useReaderStore.getState();
  const { webviewRef } = reader;
  const text = formatTextAsPlainText(reader.selectedText);
  if (!text) return false;
  const location = reader.selectedLocation ?? currentLocation(book.key) ?? {};
  const note = new Note(
    book.key,
    reader.selectedLocation?.chapterTitle || reader.currentChapter,
    reader.selectedChapterDocIndex,
    text,
    JSON.stringify(location),
    JSON.stringify(reader.selectedRange),
    notes,
    String(location.percentage ?? "0"),
    formatHighlightValue(style),
    [],
  );
  if (!(await written(DatabaseService.saveRecord(note, "notes")))) return false;
  // Unless the book was left meanwhile: the next one may have a selection of its own.
  if (useReaderStore.getState().webviewRef === webviewRef) closeSelection();
  WebViewUtil.createOneNote(webviewRef, note);
  void exportNote(note);
  return true;
}

/** `shown` is the note that the editor was opened with. */
export async function updateNote(shown: Note, style: HighlightValue, notes: string): Promise<boolean> {
  const { webviewRef } = useReaderStore.getState();
  const color = formatHighlightValue(style);
  // A sync may have changed or deleted the note while it was being edited.
  const stored = await DatabaseService.getRecord(shown.key, "notes");
  // Saving what was only read would undo what another device has written.
  const changes = {
    ...(notes !== shown.notes && { notes }),
    ...(color !== formatHighlightValue(getHighlightValue(shown.color)) && { color }),
  };
  if (stored && Object.keys(changes).length === 0) return true;
  const note = stored ? { ...stored, ...changes } : { ...shown, notes, color };
  const write = stored ? DatabaseService.updateRecord : DatabaseService.saveRecord;
  if (!(await written(write(note, "notes")))) return false;
  WebViewUtil.removeOneNote(webviewRef, note);
  WebViewUtil.createOneNote(webviewRef, note);
  return true;
}

export async function deleteNote(note: Note): Promise<boolean> {
  const { webviewRef } = useReaderStore.getState();
  if (!(await written(DatabaseService.deleteRecord(note.key, "notes")))) return false;
  WebViewUtil.removeOneNote(webviewRef, note);
  return true;
}

async function written(write: Promise<boolean>): Promise<boolean> {
  const isDone = await write;
  if (isDone) await useNoteStore.getState().fetchNotes(true);
  else toast.error(i18n.t("Operation failed"));
  return isDone;
}

/** Clears the selection and hides its menu. The store keeps the text for the sheet that may open next. */
export function closeSelection(): void {
  useReaderStore.setState({ isShowSelectionMenu: false, menuPosition: null });
  WebViewUtil.generalAction(useReaderStore.getState().webviewRef, "clearSelection", "clear-selection");
}
