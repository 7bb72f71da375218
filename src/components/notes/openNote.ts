// What happens on a tap and a long press on a note.

import type { LocationLike } from "@engine/protocol";
import { getReaderPath } from "@/kit/library/bookKind";
import type { Note } from "@/kit/records/records";
import { handlePrepareBook } from "@/services/library/bookDownload";
import { navigation } from "@/services/navigation";
import { DatabaseService } from "@/services/records/databaseService";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { watchForOtherWork } from "../books/openBook";
import { showDownloadToast } from "../details/bookFileActions";

let isOpening = false;

/** Opens a book at a note's position. Comics and scanned PDFs open at the last reading position. */
export async function openBookAtNote(note: Note): Promise<void> {
  if (isOpening) return;
  isOpening = true;
  const isElsewhere = watchForOtherWork();
  try {
    const book = await DatabaseService.getRecord(note.bookKey, "books");
    const { defaultSyncOption } = useManagerStore.getState();
    let isProgressShown = false;
    const showProgress = (share: number | null) => {
      if (share === null && isProgressShown) toast.dismiss("offline-book");
      isProgressShown = !!share;
      showDownloadToast(share);
    };
    if (!book || !(await handlePrepareBook(book, defaultSyncOption, async () => {}, showProgress))) return;
    if (isElsewhere()) return;
    const path = getReaderPath(book);
    useManagerStore.setState({ currentBook: book, currentSheet: "" });
    if (path === "/reader") useReaderStore.getState().setJumpPosition(placeOf(note));
    navigation.push(path);
  } finally {
    isOpening = false;
  }
}

function placeOf({ cfi }: Note): LocationLike | null {
  try {
    const place: unknown = JSON.parse(cfi);
    return typeof place === "object" && place ? { ...place } : null;
  } catch {
    return null;
  }
}

export async function editNote({ key }: Note): Promise<void> {
  await useReaderStore.getState().setCurrentSelectedNote(key);
  // The note may have been deleted by a sync, or the user may have opened a book meanwhile.
  if (!useReaderStore.getState().currentSelectedNote) return;
  useManagerStore.getState().setCurrentSheet("addNoteSheet");
}
