// Converts a book between simplified and traditional Chinese. The text is converted when a document is loaded, so that
// search, speech and notes work on the text that the user sees. Every character keeps its offset.

import { loadPart } from "../parts/load";
import type { BookOpenOptions } from "../protocol";
import type { Book, ContentsItem } from "./book";

export async function inChosenScript(book: Book, choice: BookOpenOptions["convertChinese"]): Promise<Book> {
  const part = {
    "Simplified To Traditional": "toTraditional",
    "Traditional To Simplified": "toSimplified",
  } as const;
  if (!(choice in part)) return book;
  const { convert } = await loadPart(part[choice as keyof typeof part]);
  const change = (text: string) => keepLength(text, convert);
  const changeItem = (item: ContentsItem): ContentsItem => ({
    ...item,
    label: change(item.label),
    subitems: item.subitems.map(changeItem),
  });
  return {
    ...book,
    contents: book.contents.map(changeItem),
    sections: book.sections.map((section) => ({
      ...section,
      load: async () => changeTexts(await section.load(), change),
    })),
  };
}

function changeTexts(source: Document, change: (text: string) => string): Document {
  // The original is cached and may be needed again without conversion.
  const doc = source.cloneNode(true) as Document;
  const walker = doc.createTreeWalker(doc, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const text = node.nodeValue ?? "";
    if (/[\u3400-\u9fff]/.test(text)) node.nodeValue = change(text);
  }
  return doc;
}

/** Converts whole words or, where that would change their length, single characters. */
function keepLength(text: string, convert: (text: string) => string): string {
  const whole = convert(text);
  if (whole.length === text.length) return whole;
  return text.replace(/[\u3400-\u9fff]+/g, (run) => {
    const words = convert(run);
    return words.length === run.length
      ? words
      : run.replace(/./g, (letter) => {
          const other = convert(letter);
          return other.length === 1 ? other : letter;
        });
  });
}
