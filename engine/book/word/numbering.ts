// Numbers and bullets of lists. Files contain only the numbering rules, so the items are counted while they are read.

import { fromSymbolFont } from "../office/symbols";

export interface ListLevel {
  start: number;
  /** In the terms of DOCX: "decimal", "lowerRoman", "bullet". */
  format: string;
  /** "%1" stands for the number of the first level, and so on. */
  text: string;
  font?: string;
  /** All numbers in it are displayed as digits. */
  isLegal?: boolean;
  /** Does not restart after an item of a higher level. */
  neverRestarts?: boolean;
}

export interface List {
  levels: (ListLevel | undefined)[];
  /** The last number of each level, shared by lists that continue each other. */
  counts: (number | undefined)[];
  /** Levels that restart at this list's first item on them. */
  restarts: Map<number, number>;
}

export function nextLabel({ levels, counts, restarts }: List, depth: number): string {
  const level = levels[depth];
  if (!level) return "";
  counts[depth] = restarts.get(depth) ?? (counts[depth] ?? level.start - 1) + 1;
  restarts.delete(depth);
  for (let i = 0; i < depth; i++) counts[i] ??= levels[i]?.start;
  for (let i = depth + 1; i < counts.length; i++) if (!levels[i]?.neverRestarts) counts[i] = undefined;
  if (level.format === "bullet") return fromSymbolFont(level.text, level.font ?? "");
  return level.text.slice(0, 200).replace(/%([1-9])/g, (_, digit: string) => {
    const i = Number(digit) - 1;
    return formatNumber(counts[i] ?? 1, level.isLegal ? "decimal" : (levels[i]?.format ?? ""));
  });
}

const codes: Record<number, string> = {
  1: "upperRoman",
  2: "lowerRoman",
  3: "upperLetter",
  4: "lowerLetter",
  5: "ordinal",
  10: "ideographDigital",
  11: "japaneseCounting",
  12: "aiueo",
  13: "iroha",
  14: "decimalFullWidth",
  18: "decimalEnclosedCircle",
  20: "aiueoFullWidth",
  21: "irohaFullWidth",
  22: "decimalZero",
  23: "bullet",
  24: "ganada",
  25: "chosung",
  28: "decimalEnclosedCircleChinese",
  30: "ideographTraditional",
  33: "taiwaneseCounting",
  35: "taiwaneseCountingThousand",
  37: "chineseCounting",
  39: "chineseCountingThousand",
  45: "hebrew1",
  46: "arabicAlpha",
  47: "hebrew2",
  48: "arabicAbjad",
  53: "thaiLetters",
  58: "russianLower",
  59: "russianUpper",
  255: "none",
};

/** DOC and RTF specify a number format by a code. */
export function formatOfCode(code: number): string {
  return codes[code] ?? "decimal";
}

const alphabets: [RegExp, string][] = [
  [/Letter$/, "abcdefghijklmnopqrstuvwxyz"],
  [/^russian/, "абвгдежзиклмнопрстуфхцчшщыэюя"],
  [/^hebrew/, "אבגדהוזחטיכלמנסעפצקרשת"],
  [/^arabicAlpha/, "أبتثجحخدذرزسشصضطظعغفقكلمنهوي"],
  [/^arabicAbjad/, "أبجدهوزحطيكلمنسعفصقرشتثخذضظغ"],
  [/^thaiLetters/, "กขคงจฉชซฌญฎฏฐฑฒณดตถทธนบปผฝพฟภมยรลวศษสหฬอฮ"],
  [/^aiueo/, "アイウエオカキクケコサシスセソタチツテトナニヌネノ"],
  [/^iroha/, "イロハニホヘトチリヌルヲワカヨタレソツネナラム"],
  [/^ganada/, "가나다라마바사아자차카타파하"],
  [/^chosung/, "ㄱㄴㄷㄹㅁㅂㅅㅇㅈㅊㅋㅌㅍㅎ"],
  [/^ideographTraditional/, "甲乙丙丁戊己庚辛壬癸"],
];

export function formatNumber(number: number, format: string): string {
  if (format === "none" || format === "bullet") return "";
  if (format === "decimalZero") return String(number).padStart(2, "0");
  if (!(number >= 1 && number < 4000)) return String(number);
  const inCase = (text: string) => (/upper/i.test(format) ? text.toUpperCase() : text);
  const letters = alphabets.find(([name]) => name.test(format))?.[1];
  if (letters)
    return inCase(letters.charAt((number - 1) % letters.length).repeat(Math.ceil(number / letters.length)));
  if (format.endsWith("Roman")) return inCase(roman(number));
  if (format.includes("EnclosedCircle") && number <= 20) return String.fromCharCode(0x245f + number);
  if (/Counting|ideographDigital/.test(format) && number < 100) return chinese(number);
  return String(number);
}

function roman(number: number): string {
  const digits = ["", "a", "aa", "aaa", "ab", "b", "ba", "baa", "baaa", "ac"];
  return [...String(number).padStart(4, "0")]
    .map((digit, i) =>
      digits[Number(digit)]?.replace(/./g, (sign) => "ivxlcdm".charAt((3 - i) * 2 + "abc".indexOf(sign))),
    )
    .join("");
}

function chinese(number: number): string {
  const digit = (value: number) => "一二三四五六七八九".charAt(value - 1);
  return (
    (number >= 20 ? digit(Math.floor(number / 10)) : "") + (number >= 10 ? "十" : "") + digit(number % 10)
  );
}

/** In DOC and RTF, the characters 0 to 8 are the placeholders for the numbers of the levels. */
export function withPlaceholders(text: string): string {
  return [...text].map((sign) => (sign < "\t" ? `%${sign.charCodeAt(0) + 1}` : sign)).join("");
}
