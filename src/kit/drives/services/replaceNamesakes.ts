// An upload to a drive where a folder can hold several files of one name: the new file first, then the old ones go.

export interface Namesakes {
  /** The ids of the files that have the name now. */
  find: () => Promise<string[]>;
  upload: () => Promise<void>;
  remove: (id: string) => Promise<unknown>;
}

export async function replaceNamesakes({ find, upload, remove }: Namesakes): Promise<void> {
  // Only these may go: two devices that upload at once must not remove each other's file.
  const old = await find();
  await upload();
  if (old.length === 0) return;
  const now = await find();
  // The service has kept the old entry for the new content.
  if (now.every((id) => old.includes(id))) return;
  for (const id of now.filter((id) => old.includes(id))) await remove(id);
}
