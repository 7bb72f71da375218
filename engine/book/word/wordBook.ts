// DOCX, DOC and RTF as a book: a worker turns the file into one page of HTML, which is cut at its headings.

import { startWorker } from "../../workers/start";
import type { jobs } from "../../workers/word";
import { type Book, type BookFile, emptyMetadata } from "../book";
import { bookOfTree } from "../htmlBook";
import { htmlDocument } from "../markup";
import { showablePicture } from "../office/pictures";
import { compoundMetadata, packageMetadata } from "../office/properties";
import type { Picture } from "./model";

export async function openWord({ bytes, archive, compound }: BookFile): Promise<Book> {
  const worker = startWorker<typeof jobs>("word", { timeLimit: 45_000 });
  const page = await worker.call("read", bytes).finally(worker.end);
  const said = archive
    ? await packageMetadata(archive)
    : compound
      ? compoundMetadata(compound)
      : emptyMetadata;
  const metadata = { ...said, ...page.metadata };
  const doc = htmlDocument(page.html);
  if (metadata.language) doc.documentElement.lang = metadata.language;

  async function pictureOf(picture?: Picture): Promise<Blob | null> {
    if (!picture) return null;
    const { source, width, height } = picture;
    const file = typeof source === "string" ? await archive?.read(source) : source;
    return file ? showablePicture(file, { width: width / 15, height: height / 15, onPaper: true }) : null;
  }

  async function resource(path: string): Promise<Blob | null> {
    const [folder, index] = path.split("/");
    if (folder === "pictures") return pictureOf(page.pictures[Number(index)]);
    const font = page.fonts[Number(index)];
    return font ? new Blob([font.bytes.slice()]) : null;
  }

  const thumbnail = archive?.names.find((name) => /^docProps\/thumbnail\.(jpe?g|png)$/i.test(name));
  const cover = page.hasCover
    ? page.pictures[0]
    : thumbnail
      ? { source: thumbnail, width: 0, height: 0 }
      : undefined;
  return { ...bookOfTree(doc, { metadata, resource }), cover: () => pictureOf(cover) };
}
