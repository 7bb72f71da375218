// The notes and highlights of all books, without their long fields. Call `fetchNotes` after adding, changing or
// deleting one.

import { create } from "zustand";
import { ConfigUtil, type NoteRow } from "@/services/records/configUtil";

interface NoteStore {
  /** In the order of the database table. */
  notes: readonly NoteRow[];
  /** Reloads the notes. Without `force` the list object is kept if its keys are unchanged, so use it after an edit. */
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
