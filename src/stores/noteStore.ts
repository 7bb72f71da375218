// The notes and highlights of all books, in their light form. Whoever adds, changes or deletes one fetches them again.

import { create } from "zustand";
import { ConfigUtil, type NoteRow } from "@/services/records/configUtil";

interface NoteStore {
  /** In the table's own order. */
  notes: readonly NoteRow[];
  /** Reads them again. Without `force`, a list of the same keys stays the same list: an edit needs `force`. */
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
