// What happens to text that the reader selects, and to notes that are tapped.

import { Note } from "@/kit/records/records";
import { getNoteHighlightString } from "@/kit/settings/highlightSettings";
import { isOn, setting } from "@/kit/settings/setting";
import { formatHighlightValue, getHighlightValue } from "@/kit/text/highlightUtil";
import { formatTextAsPlainText } from "@/kit/text/textConversion";
import { DatabaseService } from "@/services/records/databaseService";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import type { SheetName } from "@/stores/sheetName";
import { WebViewUtil } from "../bridge/webViewUtil";
import type { MessageHandlers, ReadingSession } from "../session/readingSession";
import { savedLocation } from "./position";

/** Sheets that open at once for a selected text, by the setting `selectAction`. */
const sheets = new Map<string, SheetName>([
  ["translation", "translationSheet"],
  ["dict", "dictionarySheet"],
  ["note", "addNoteSheet"],
]);

const clearSelection = ({ webView }: ReadingSession) =>
  WebViewUtil.generalAction(webView, "clearSelection", "clear-selection");

export const selectionMessages: MessageHandlers = {
  "select-text": (message, session) => {
    const { selectedText, sentence, range, position, bookLocation } = message;
    if (!selectedText || !position) return;
    const { currentChapterDocIndex } = useReaderStore.getState();
    useReaderStore.setState({
      selectedText,
      selectedSentence: sentence,
      selectedRange: range,
      selectedChapterDocIndex: session.isRawPDF
        ? Math.trunc(Number(position.chapterDocIndex))
        : currentChapterDocIndex,
      selectedLocation: bookLocation ?? null,
    });
    const action = setting("selectAction");
    const sheet = sheets.get(action);
    if (sheet) {
      useManagerStore.getState().setCurrentSheet(sheet);
      clearSelection(session);
      return;
    }
    if (action === "highlight") return highlight(session);
    useReaderStore.setState({ menuPosition: position, isShowSelectionMenu: true });
  },

  "selection-change": () => useReaderStore.getState().setIsShowSelectionMenu(false),

  "select-text-after-touch": ({ selectedText }, session) => {
    if (!selectedText || !useReaderStore.getState().menuPosition) return;
    clearSelection(session);
    useReaderStore.setState({
      isShowSelectionMenu: false,
      menuPosition: null,
      selectedText: "",
      selectedSentence: "",
    });
  },

  "click-note": ({ noteKey }) => {
    void useReaderStore.getState().setCurrentSelectedNote(noteKey);
    useManagerStore.getState().setCurrentSheet("addNoteSheet");
  },
};

/** Marks the selected text without asking anything. */
async function highlight(session: ReadingSession): Promise<void> {
  const { book, webView } = session;
  const reader = useReaderStore.getState();
  const text = formatTextAsPlainText(reader.selectedText);
  if (!text) return;
  const location = reader.selectedLocation ?? savedLocation(book.key) ?? {};
  const note = new Note(
    book.key,
    reader.currentChapter,
    reader.selectedChapterDocIndex,
    text,
    JSON.stringify(location),
    JSON.stringify(reader.selectedRange),
    "",
    String(location.percentage ?? "0"),
    highlightStyle(),
    [],
  );
  if (!(await DatabaseService.saveRecord(note, "notes"))) return;
  WebViewUtil.createOneNote(webView, note);
  clearSelection(session);
}

function highlightStyle(): string {
  const isQuick = isOn("isQuickHighlight");
  const quick = setting("quickHighlightStyle");
  return formatHighlightValue(getHighlightValue(isQuick ? quick : getNoteHighlightString()));
}
