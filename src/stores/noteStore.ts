// The notes and highlights of all books, without their long fields. Call `fetchNotes(true)` after adding, changing or
// deleting one, so that the lists show it.

import { create } from "zustand";
import { ConfigUtil, type NoteRow } from "@/services/records/configUtil";

interface NoteStore {
  /** In the order of the database table. */
  notes: readonly NoteRow[];
  /** Reloads the notes. Without `force` lists are only redrawn if notes were added or deleted, not if one was edited. */
  fetchNotes: (force?: boolean) => Promise<readonly NoteRow[]>;
}

export const useNoteStore = create<NoteStore>()((set, get) => ({
  notes: [],
  async fetchNotes(force = false) {
    const read = await ConfigUtil.getNoteList();
    const { notes: held } = get();
    const isSame = read.length === held.length && read.every(({ key }, at) => key === held[at]?.key);
    if (force || !isSame) set({ notes: read });
    return read;
  },
}));
