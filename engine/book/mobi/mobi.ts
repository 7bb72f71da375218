// MOBI, AZW and AZW3. Old files contain one long HTML text, newer ones the chapters of an EPUB in fragments.

import { type Book, type BookFile, type BookMetadata, emptyMetadata } from "../book";
import { isbnIn } from "../isbn";
import { textOfMarkup } from "../markup";
import { openMarkup } from "../markupFile";
import { pictureType } from "../pictureType";
import { openPlainText } from "../plainText";
import { readKf8 } from "./kf8";
import { readMobi6 } from "./mobi6";
import { type MobiFile, magicOf, none, numberIn, openMobiFile } from "./mobiFile";
import { readFont } from "./mobiFont";

/**
 * The type and creator names fill bytes 60 to 67. A shorter file gives a shorter string, which
 * matches neither name, so the result is false and nothing is thrown.
 */
export function isMobi(bytes: Uint8Array): boolean {
  return /^(?:BOOKMOBI|TEXtREAd)$/.test(String.fromCharCode(...bytes.subarray(60, 68)));
}

export async function openMobi(source: BookFile): Promise<Book> {
  const file = openMobiFile(source.bytes);
  // Version 0 stands for the oldest files. Their text is already unpacked here, so it replaces the
  // source bytes and a general opener does the rest.
  if (!file.version) return openPalmText({ ...source, bytes: file.text });
  const fact = factsOf(file);
  const body = file.version >= 8 ? readKf8(file) : readMobi6(file);
  const picture = (index: number) => {
    const content = file.resource(index);
    if (!content?.length) return null;
    if (magicOf(content) === "FONT") return new Blob([readFont(content)], { type: "font/otf" });
    return new Blob([new Uint8Array(content)], { type: pictureType(content) });
  };
  return {
    ...body,
    metadata: metadataOf(file, fact),
    layout: fact(122) === "true" ? "pre-paginated" : "reflowable",
    direction: fact(527) === "rtl" ? "rtl" : undefined,
    hasCfi: false,
    cover: async () => {
      // Type 201 goes first, and 202 is the substitute. A missing or too short record turns into
      // none and is passed over; index 0 is a valid picture and can't stand for absence.
      const index = [201, 202]
        .map((type) => numberIn(file.facts.get(type)?.[0]))
        .find((found) => found !== none);
      return index === undefined ? null : picture(index);
    },
    resource: async (path) => {
      // Picture paths count from 1 but resources from 0: "picture/3" is resource 2. Other paths
      // are left to the body of the text format.
      const index = path.match(/^picture\/(\d+)$/)?.[1];
      return index ? picture(Number(index) - 1) : (body.resource?.(path) ?? null);
    },
  };
}

/** The oldest files of this kind say nothing of their text: it may be markup or not. */
function openPalmText(file: BookFile): Promise<Book> {
  const start = new TextDecoder("latin1").decode(file.bytes.subarray(0, 4096));
  return /<(?:html|body|p)[\s>]/i.test(start) ? openMarkup({ ...file, format: "HTML" }) : openPlainText(file);
}

type Facts = (type: number) => string;

function factsOf(file: MobiFile): Facts {
  // Repeated records are joined, so two authors become "A, B". A missing type gives an empty
  // string, on which the fallbacks in metadataOf rely.
  return (type) => (file.facts.get(type) ?? []).map((bytes) => file.decode(bytes).trim()).join(", ");
}

function metadataOf(file: MobiFile, fact: Facts): BookMetadata {
  // Only the low byte of the language number selects from the list: 1033 & 0xff is 9, which is
  // "en". A missing number gives 255, beyond the list, and leaves the language empty.
  return {
    ...emptyMetadata,
    title: textOfMarkup(fact(503) || file.title),
    author: textOfMarkup(fact(100)),
    description: fact(103),
    publisher: textOfMarkup(fact(101)),
    published: fact(106),
    identifier: fact(113) || String(file.number(32)),
    language: fact(524).split(",")[0] || (languages[file.number(92) & 0xff] ?? ""),
    subject: textOfMarkup(fact(105)),
    rights: textOfMarkup(fact(109)),
    isbn: isbnIn(fact(104)),
  };
}

/** Old files specify the language by a Windows language ID. */
const languages = (
  " ar bg ca zh cs da de el en es fi fr he hu is it ja ko nl no pl pt rm ro ru hr sk sq sv th tr ur id uk be " +
  "sl et lv lt tg fa vi hy az"
).split(" ");
