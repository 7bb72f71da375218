// Finds the chapters of a plain text. A heading is a short line of its own with one
// of the usual forms of chapter titles.

export interface Heading {
  /** Offset of the line in the text. */
  start: number;
  title: string;
}

/** Longer lines are no titles. This also limits the time that a regular expression can spend on a line. */
const longestTitle = 100;

const hanNumber = "[0-9０-９零〇○一二两兩三四五六七八九十百千万萬壹贰貳叁參肆伍陆陸柒捌玖拾佰仟]+";
const roman = "(?=[ivxlcdm])m{0,3}(?:cm|cd|d?c{0,3})(?:xc|xl|l?x{0,3})(?:ix|iv|v?i{0,3})";
const wordNumbers =
  "one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen " +
  "seventeen eighteen nineteen twenty thirty forty fifty the first second third fourth fifth last";
const englishNumber = `(?:\\d+|${roman}|(?:${wordNumbers.replace(/ /g, "|")}))(?![\\p{L}\\d'’])`;
// These languages have many inflected ordinals, so any single word is accepted.
const chapterWords =
  "chapitre|cap[ií]tulo|cap[ií]tol|capitolo|kapitel|kapittel|kapitola|hoofdstuk|rozdzia[łl]|fejezet|" +
  "luku|b[öo]l[üu]m|bab|poglavlje|capitolul|глава|розділ|раздел|часть|частина|κεφάλαιο|ch[ưu][ơo]ng|" +
  "บทที่|الفصل|الباب|פרק|अध्याय|অধ্যায়";

const hanDigits = "一二三四五六七八九";

const patterns = [
  // 第十二章 and the like. The words for larger parts also occur in sentences, so a space
  // or the end of the line must follow.
  `(?:(?:正文|番外)\\s*)?第\\s*${hanNumber}\\s*(?:[章回节節话話](?![，,。])|[卷部篇集幕](?=[\\s:：、.·]|$))`,
  "제\\s*\\d+\\s*[장화권부편]",
  "(?:序章|楔子|引子|序幕|序言|前言|自序|尾声|尾聲|后记|後記|终章|終章|番外|プロローグ|エピローグ|まえがき|あとがき|프롤로그|에필로그)(?=[\\s:：、.·\\d一二三四五六七八九十]|$)",
  `(?:chapter|part|book|volume|section|canto|act|stave|episode)\\s+${englishNumber}`,
  "(?:prologue|epilogue|preface|foreword|introduction|afterword|postscript|appendix|пролог|эпилог|предисловие|послесловие|prolog|epilog|vorwort|nachwort|prólogo|epílogo|épilogue|avant-propos|prologo|epilogo)[.:]?$",
  `(?:${chapterWords})[\\s.:]+(?:(?:\\d+|${roman})(?![\\p{L}\\d])|[\\p{L}\\p{M}-]+(?=\\s*(?:$|[.:–—-])))`,
];
const ownPattern = new RegExp(`^\\s*(?:${patterns.join("|")})`, "iu");
/** Sentences that begin like a heading, and lines from the middle of a sentence. */
const inSentence = /^\p{Ll}|[，,；;。]["'”’」』]?$/u;

export function findHeadings(text: string): Heading[] {
  const found = linesMatching(text, ownPattern.source, ownPattern.flags, longestTitle)
    .map((start) => headingAt(text, start))
    .filter(({ title }) => !inSentence.test(title));
  const named = withoutContents(text, found);
  return named.length > 1 ? named : numberedHeadings(text);
}

/** Finds headings by a regular expression of the user. It may take for ever, so it runs in a worker. */
export async function findHeadingsBy(pattern: string, text: string): Promise<Heading[] | null> {
  const script = `const find = ${linesMatching};
onmessage = ({ data }) => postMessage(find(...data));`;
  const url = URL.createObjectURL(new Blob([script], { type: "text/javascript" }));
  let worker: Worker | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    const thread = new Worker(url);
    worker = thread;
    const starts = await new Promise<number[]>((resolve, reject) => {
      timer = setTimeout(() => reject(new Error("The pattern takes too long")), 3000);
      thread.onmessage = ({ data }: MessageEvent<number[]>) => resolve(data);
      thread.onerror = (event) => reject(new Error(event.message));
      thread.postMessage([text, pattern, "", longestTitle]);
    });
    return starts.map((start) => headingAt(text, start));
  } catch (error) {
    console.warn("Chapter pattern not used:", error);
    return null;
  } finally {
    clearTimeout(timer);
    worker?.terminate();
    URL.revokeObjectURL(url);
  }
}

/** The worker gets this function as source code, so it must not refer to anything outside. */
function linesMatching(text: string, source: string, flags: string, longest: number): number[] {
  const pattern = new RegExp(source, flags);
  const starts: number[] = [];
  for (let start = 0; start < text.length; ) {
    const next = text.indexOf("\n", start);
    const end = next < 0 ? text.length : next;
    if (end > start && end - start < 4 * longest) {
      const line = text.slice(start, end);
      const length = line.trim().length;
      if (length && length <= longest && pattern.test(line)) starts.push(start);
    }
    start = end + 1;
  }
  return starts;
}

function headingAt(text: string, start: number): Heading {
  const end = text.indexOf("\n", start);
  return {
    start,
    title: text
      .slice(start, end < 0 ? undefined : end)
      .trim()
      .replace(/\s+/g, " "),
  };
}

/** Removes the lines of a table of contents, which are not followed by any text. */
function withoutContents(text: string, headings: Heading[]): Heading[] {
  const last = new Map(headings.map(({ title }, i) => [plain(title), i]));
  const kept: Heading[] = [];
  let listed: Heading[] = [];
  for (const [i, heading] of headings.entries()) {
    listed.push(heading);
    const body = text.indexOf("\n", heading.start) + 1 || text.length;
    const end = headings[i + 1]?.start ?? text.length;
    if (text.slice(body, Math.min(end, body + 1000)).trim().length < 100 && end < text.length) continue;
    // "Part One" may directly precede "Chapter One"; more headings in a row are a table of contents.
    if (listed.length <= 3) kept.push(...listed);
    else if (last.get(plain(heading.title)) === i) kept.push(heading);
    listed = [];
  }
  return kept;
}

/** Removes the page number from an entry of a table of contents. */
function plain(title: string): string {
  return title
    .replace(/[\s.…·_]{2,}\d*$|\.$/, "")
    .replace(/\s+/g, "")
    .toLowerCase();
}

const titleAfter = "(?:\\s+\\S.{0,60})?";
const numberLine = new RegExp(
  `^\\s*(?:(\\d{1,3})[.、)]?${titleAfter}|(${roman})(?:[.)]${titleAfter})?|([${hanDigits}十]{1,3})(?:、.{0,40}|${titleAfter}))\\s*$`,
  "i",
);
const shortestChapter = 3000;

/** Chapters whose headings are only numbers: lines between empty ones that count up from 1. */
function numberedHeadings(text: string): Heading[] {
  const found: Heading[] = [];
  for (const start of linesMatching(text, numberLine.source, numberLine.flags, longestTitle)) {
    if (!/(^|\n)[^\S\n]*\n$/.test(text.slice(Math.max(0, start - 40), start)) && start > 0) continue;
    const heading = headingAt(text, start);
    const number = numberOf(heading.title);
    if (number === 1 && found.length < 3) found.length = 0;
    if (number === found.length + 1) found.push(heading);
  }
  // Page numbers count up as well, but are closer together.
  return found.length > 2 && text.length / found.length >= shortestChapter ? found : [];
}

const romanDigits: Record<string, number> = { i: 1, v: 5, x: 10, l: 50, c: 100, d: 500, m: 1000 };

function numberOf(title: string): number {
  const [, digits, letters = "", han] = title.match(numberLine) ?? [];
  if (digits) return Number(digits);
  if (han) {
    const [tens = "", ones = tens] = han.split("十");
    const value = (digit: string) => hanDigits.indexOf(digit || "-") + 1;
    return (han.includes("十") ? (value(tens) || 1) * 10 : 0) + value(ones);
  }
  const values = [...letters.toLowerCase()].map((letter) => romanDigits[letter] ?? 0);
  return values.reduce((sum, value, i) => sum + (value < (values[i + 1] ?? 0) ? -value : value), 0);
}
