// Files that a person hands to the app: chosen in the system's dialog, or dropped on the window. The app reads a file
// by taking a copy of it.

import { files } from "../storage/files";

export interface GivenFile {
  name: string;
  /** As the system knows it; may be empty. */
  mimeType: string;
  /** Came with a folder: nobody has chosen it by itself. */
  isFromFolder: boolean;
  /** Copies it into a folder of the app, under its own name, and answers the copy's address. */
  copyInto: (folder: string) => Promise<string>;
}

/** Lets the person choose files; none when the dialog is left without a choice. */
export const pickFiles = (): Promise<GivenFile[]> => pick({ multiple: true });

export const pickPictures = (): Promise<GivenFile[]> => pick({ multiple: true, accept: "image/*" });

export const pickFile = async (): Promise<GivenFile | undefined> => (await pick({}))[0];

export async function pickPicture(): Promise<GivenFile | undefined> {
  const [picture] = await pick({ accept: "image/*" });
  return picture;
}

export async function pickArchive(): Promise<GivenFile | undefined> {
  const [archive] = await pick({ accept: "application/zip,.zip" });
  return archive;
}

function pick(wishes: { multiple?: boolean; accept?: string }): Promise<GivenFile[]> {
  const input = Object.assign(document.createElement("input"), { type: "file" }, wishes);
  return new Promise((resolve) => {
    input.addEventListener("change", () => resolve([...(input.files ?? [])].map((file) => givenFile(file))));
    input.addEventListener("cancel", () => resolve([]));
    input.click();
  });
}

interface DropListener {
  /** Files are held over the window, or no longer. Frames have to be covered meanwhile, or they get the drop. */
  onOver: (isOver: boolean) => void;
  onDrop: (files: Promise<GivenFile[]>) => void;
}

const OVER_FRAME = "filesoverframe";
/** A browser tells of a drag several times a second, but its end over a frame is told to nobody here. */
const SILENCE = 1_000;

/** The window itself does not notice what is held over one of its frames. */
export function tellOfFilesOverFrame(): void {
  window.dispatchEvent(new Event(OVER_FRAME));
}

/** Hears files that are dropped anywhere on the window; of a folder, all that lie in it. Returns the way to stop. */
export function listenToDrops({ onOver, onDrop }: DropListener): () => void {
  const stop = new AbortController();
  const listen = (type: "dragover" | "dragleave" | "drop", hear: (event: DragEvent) => void) =>
    window.addEventListener(
      type,
      (event) => {
        if (event.dataTransfer?.types.includes("Files")) hear(event);
      },
      { signal: stop.signal },
    );
  let silence: ReturnType<typeof setTimeout> | undefined;
  const heldOver = () => {
    onOver(true);
    clearTimeout(silence);
    silence = setTimeout(() => onOver(false), SILENCE);
  };
  window.addEventListener(OVER_FRAME, heldOver, { signal: stop.signal });
  listen("dragover", (event) => {
    // Otherwise the browser would leave the app and show the file.
    event.preventDefault();
    heldOver();
  });
  listen("dragleave", (event) => event.relatedTarget === null && onOver(false));
  listen("drop", (event) => {
    event.preventDefault();
    onOver(false);
    // All of it has to be taken before the event ends. Only what lies on a disk has an entry.
    const dropped = [...(event.dataTransfer?.items ?? [])].map(
      (item) => item.webkitGetAsEntry() ?? item.getAsFile(),
    );
    onDrop(filesOf(dropped.filter((each) => each !== null)));
  });
  return () => stop.abort();
}

function givenFile(file: File, isFromFolder = false): GivenFile {
  return {
    name: file.name,
    mimeType: file.type,
    isFromFolder,
    copyInto: async (folder) => {
      // Some systems allow a backslash.
      const path = files.join(folder, file.name.replaceAll("\\", "-"));
      await files.write(path, file);
      return path;
    },
  };
}

async function filesOf(dropped: (FileSystemEntry | File)[], isFromFolder = false): Promise<GivenFile[]> {
  const found: GivenFile[] = [];
  for (const each of dropped) {
    if (each instanceof File) {
      found.push(givenFile(each));
    } else if (isFile(each)) {
      const file = await new Promise<File>((done, fail) => each.file(done, fail));
      found.push(givenFile(file, isFromFolder));
    } else if (isFolder(each)) {
      const reader = each.createReader();
      // A folder is read in portions; an empty one ends it.
      for (;;) {
        const part = await new Promise<FileSystemEntry[]>((done, fail) => reader.readEntries(done, fail));
        if (part.length === 0) break;
        found.push(...(await filesOf(part, true)));
      }
    }
  }
  return found;
}

const isFile = (entry: FileSystemEntry): entry is FileSystemFileEntry => entry.isFile;
const isFolder = (entry: FileSystemEntry): entry is FileSystemDirectoryEntry => entry.isDirectory;
