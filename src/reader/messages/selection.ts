// Messages about selected text and tapped notes.

import { getNoteHighlightValue } from "@/kit/settings/highlightSettings";
import { isOn, setting } from "@/kit/settings/setting";
import { getHighlightValue, type HighlightValue } from "@/kit/text/highlightUtil";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import type { SheetName } from "@/stores/sheetName";
import { WebViewUtil } from "../bridge/webViewUtil";
import { addNote } from "../selection/notes";
import type { MessageHandlers, ReadingSession } from "../session/readingSession";

/** The sheets that open without the menu, by the value of the setting `selectAction`. */
const sheets = new Map<string, SheetName>([
  ["translation", "translationSheet"],
  ["dict", "dictionarySheet"],
  ["note", "addNoteSheet"],
]);

/**
 * Only the page is asked to drop its selection. The fields in the store stay, so an opened sheet
 * can still work with the text.
 */
const clearSelection = ({ webView }: ReadingSession) =>
  WebViewUtil.generalAction(webView, "clearSelection", "clear-selection");

export const selectionMessages: MessageHandlers = {
  "select-text": async (message, session) => {
    const { selectedText, sentence, range, position, bookLocation } = message;
    // Without a text or a position nothing is stored, and the values of the selection before
    // remain.
    if (!selectedText || !position) return;
    const { currentChapterDocIndex } = useReaderStore.getState();
    // This must come before the action is chosen: `addNote` gets only the book and a style, so the
    // text, range and place have to be in the store by then.
    useReaderStore.setState({
      selectedText,
      selectedSentence: sentence,
      selectedRange: range,
      // With two pages side by side the selection may be on either.
      selectedChapterDocIndex: session.isPaginated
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
    // Reached when the setting names no sheet. "highlight" marks the text at once, and any other
    // value shows the menu at the selection.
    if (action === "highlight") await addNote(session.book, highlightStyle());
    else useReaderStore.setState({ menuPosition: position, isShowSelectionMenu: true });
  },

  "selection-change": () => useReaderStore.getState().setIsShowSelectionMenu(false),

  "select-text-after-touch": ({ selectedText }, session) => {
    // Without a menu position there is no menu to dismiss, so the selection on the page is left
    // alone.
    if (!selectedText || !useReaderStore.getState().menuPosition) return;
    clearSelection(session);
    useReaderStore.setState({
      isShowSelectionMenu: false,
      menuPosition: null,
      selectedText: "",
      selectedSentence: "",
    });
  },

  "click-note": async ({ noteKey }, session) => {
    await useReaderStore.getState().setCurrentSelectedNote(noteKey);
    // Loading the note takes time, and a reader closed meanwhile must not open a sheet.
    if (session.isClosed) return;
    // The state is read only after the wait, because an earlier snapshot would still hold the note
    // selected before.
    const { currentSelectedNote, currentChapterDocIndex } = useReaderStore.getState();
    if (currentSelectedNote) useManagerStore.getState().setCurrentSheet("addNoteSheet");
    // A sync has deleted the note since the page was drawn.
    else WebViewUtil.removeOneNote(session.webView, { key: noteKey, chapterIndex: currentChapterDocIndex });
  },
};

/**
 * The quick style applies only while its switch is on; otherwise the usual highlight setting for
 * notes decides.
 */
function highlightStyle(): HighlightValue {
  return isOn("isQuickHighlight")
    ? getHighlightValue(setting("quickHighlightStyle"))
    : getNoteHighlightValue();
}
