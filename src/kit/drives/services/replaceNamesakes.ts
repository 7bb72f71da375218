// For drives that allow duplicate names: uploads the new file first, then deletes the old ones.

export interface Namesakes {
  /** The ids of the files that have the name now. */
  find: () => Promise<string[]>;
  upload: () => Promise<void>;
  remove: (id: string) => Promise<unknown>;
}

export async function replaceNamesakes({ find, upload, remove }: Namesakes): Promise<void> {
  // Delete only these: two devices that upload at the same time must not delete each other's file.
  const old = await find();
  await upload();
  if (old.length === 0) return;
  const now = await find();
  // The service has put the new content into the old entry.
  if (now.every((id) => old.includes(id))) return;
  for (const id of now.filter((id) => old.includes(id))) await remove(id);
}
