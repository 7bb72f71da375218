// A book in the other Chinese script. The text is changed when a document is read, so that search,
// speech and notes meet the words that the reader sees. Every character keeps its place.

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
  // The book keeps its own tree: it may be asked for again in its own script.
  const doc = source.cloneNode(true) as Document;
  const walker = doc.createTreeWalker(doc, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const text = node.nodeValue ?? "";
    if (/[\u3400-\u9fff]/.test(text)) node.nodeValue = change(text);
  }
  return doc;
}

/** Words are converted as a whole; where that would change their length, letter by letter. */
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
