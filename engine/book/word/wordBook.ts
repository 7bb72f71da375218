// Makes a book from a DOCX, DOC or RTF: a worker converts the file to a single HTML
// page, which is split at its headings.

import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";
import { startWorker } from "../../workers/start";
import type { jobs } from "../../workers/word";
import { type Book, type BookFile, emptyMetadata } from "../book";
import { decodeMarkup } from "../encoding";
import { bookOfTree } from "../htmlBook";
import { htmlDocument } from "../markup";
import { isMhtml, openMhtml } from "../mhtml";
import { showablePicture } from "../office/pictures";
import { compoundMetadata, packageMetadata } from "../office/properties";
import type { Archive } from "../zip";
import type { Picture } from "./model";

export async function openWord({ bytes, archive, compound }: BookFile): Promise<Book> {
  const worker = startWorker<typeof jobs>("word", { timeLimit: 45_000 });
  // The worker is ended whether the conversion succeeds or fails.
  const page = await worker.call("read", bytes).finally(worker.end);
  const said = archive
    ? await packageMetadata(archive)
    : compound
      ? compoundMetadata(compound)
      : emptyMetadata;
  // What the converter found in the text takes precedence over the file's stored properties.
  const metadata = { ...said, ...page.metadata };
  const doc = htmlDocument(page.html);
  if (metadata.language) doc.documentElement.lang = metadata.language;

  // This has to come before the check for an empty book, because a DOCX may hold nothing but
  // embedded pages.
  const wrapped = archive && (await fillInPages(doc, archive));
  if (!doc.body.textContent?.trim() && !doc.images.length) {
    // Decides which error to report. Without an archive, a file counts as whole if its last nine
    // bytes end in a closing brace, with or without white space after it.
    const isWhole = archive ? !archive.isCut : /\}\s*$/.test(String.fromCharCode(...bytes.subarray(-9)));
    throw new BookError(isWhole ? engineErrorTexts.empty : engineErrorTexts.damaged);
  }

  async function pictureOf(picture?: Picture): Promise<Blob | null> {
    if (!picture) return null;
    const { source, width, height } = picture;
    // A source is either a path in the archive or the picture's bytes. Sizes are in twentieths of
    // a point, 15 to a CSS pixel, so 600 becomes 40.
    const file = typeof source === "string" ? await archive?.read(source) : source;
    return file ? showablePicture(file, { width: width / 15, height: height / 15, onPaper: true }) : null;
  }

  // Serves the paths used in the page: "pictures/0" is the first entry of the converter's list of
  // pictures, and "fonts/0" the first font. Other paths are left to the embedded web page, if
  // there is one.
  async function resource(path: string): Promise<Blob | null> {
    const [folder, index] = path.split("/");
    if (folder === "pictures") return pictureOf(page.pictures[Number(index)]);
    if (folder !== "fonts") return wrapped?.resource(path) ?? null;
    const font = page.fonts[Number(index)];
    const file = font && (await archive?.read(font.path));
    if (!font || !file) return null;
    // The first 32 bytes are XORed with the 16-byte key, used twice; the rest is copied as it is.
    return new Blob([file.map((byte, i) => (i < 32 ? byte ^ (font.key[i % 16] ?? 0) : byte))]);
  }

  const thumbnail = archive?.names.find((name) => /^docProps\/thumbnail\.(jpe?g|png)$/i.test(name));
  // A cover found by the converter is the first picture. The thumbnail of the package is the
  // second choice, and its size is not known here.
  const cover = page.hasCover
    ? page.pictures[0]
    : thumbnail
      ? { source: thumbnail, width: 0, height: 0 }
      : undefined;
  return { ...bookOfTree(doc, { metadata, resource }), cover: () => pictureOf(cover) };
}

/**
 * Programs that export DOCX files often only embed a web page. If that page was saved with its pictures,
 * it is returned as a book of its own.
 */
async function fillInPages(doc: Document, archive: Archive): Promise<Book | undefined> {
  let saved: Book | undefined;
  // The list from querySelectorAll is static, so inserting nodes during the loop does not disturb
  // it.
  for (const place of doc.querySelectorAll("word-page")) {
    const bytes = (await archive.read(place.getAttribute("data-path") ?? "")) ?? new Uint8Array();
    const text = decodeMarkup(bytes);
    if (isMhtml(text.slice(0, 4096))) {
      saved = await openMhtml({ bytes, name: "", charset: "" });
      // Spreading copies the live list of child nodes first; otherwise it would shrink while the
      // nodes move into this document.
      for (const section of saved.sections) place.before(...(await section.load()).body.childNodes);
    } else if (/^\s*</.test(text)) place.before(...htmlDocument(text).body.childNodes);
  }
  return saved;
}
