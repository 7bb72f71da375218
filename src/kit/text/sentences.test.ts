/*
 * Runs tables of texts through the sentence splitter, the string merger and the page-end check.
 * Splitting works in two steps, and the tables follow them: first the marks that end a sentence,
 * with many languages' abbreviations and ordinals where a period does not, then the cutting of
 * long sentences into chunks. Expected chunk lengths rely on the default limits of 50 and 150. The
 * last table searches a queue of spoken sentences for the one where a page ends.
 */
import { expect, test } from "vitest";
import { checkReachPageEnd, mergeStringsByLength, splitSentences } from "./sentences";

// A run such as "..." ends a sentence without asking goesOn and leaves only its first mark, hence
// "Wait."; a single period, as in 3.14, is left to goesOn. Pieces without a letter or digit are
// dropped, so "…?!. " gives nothing.
test.each([
  ["Hello world. How are you? Fine!", ["Hello world.", "How are you?", "Fine!"]],
  ["Wait... what?", ["Wait.", "what?"]],
  ["Pi is 3.14 exactly.", ["Pi is 3.14 exactly."]],
  ["She asked, “Really?” Then left.", ["She asked, “Really?”", "Then left."]],
  ["今天很好。真的！是吗？", ["今天很好。", "真的！", "是吗？"]],
  ["كيف حالك؟ أنا بخير؛ شكرًا.", ["كيف حالك؟", "أنا بخير؛", "شكرًا."]],
  ["یہ کتاب ہے۔ وہ قلم ہے۔", ["یہ کتاب ہے۔", "وہ قلم ہے۔"]],
  ["वह घर गया। फिर सो गया॥ क्यों?", ["वह घर गया।", "फिर सो गया॥", "क्यों?"]],
  ["1,2,3", ["1,2,3"]],
  ["…?!. ", []],
  [" \u3000\n", []],
  ["", []],
])("splits %j", (text, sentences) => {
  expect(splitSentences(text)).toEqual(sentences);
});

// A bar marks each place where a sentence must end. A period without a bar after it must not
// split.
test.each([
  "It costs $3.50 at 5 p.m. in the U.S. Army shop.| Dr. Watson paid.| He can't.| We won't.",
  "J. R. R. Tolkien, C.S. Lewis, St. John et al. met.| See Fig. 3, vol. II.| He said no.| No. 5 is alive.",
  "“‘No.’”| “So am I.”| (He left.)| Then apples, etc., were sold on example.com.| It was 1920.| They left.",
  "1.2. The Beginning|",
  "Am 3. Mai kam Dr. med. Maier, d. h. um 8.30 Uhr, zur 2. Visite.| „Ja.“| »Nein.«| Das sind z. B. 4 Mio. Euro.",
  "Der 2. Weltkrieg begann.| Sie wohnt Hauptstr. 5 und geht.",
  "M. Dupont est né en 50 av. J.-C. à Rome.| « Oui. »| Il sortit avec Mme. Verdurin, p. ex. au théâtre.",
  "El Sr. García y la Sra. López viven en EE. UU. desde 1990.| ¿Sí?| Claro, p. ej. D. Quijote.",
  "O Dr. Silva mora na Av. Paulista, n.º 5.| Sim.",
  "Il sig. Rossi e l'avv. Bianchi, ad es. Mario.| Sì.",
  "Dhr. Jansen en mevr. De Vries wonen o.a. in Den Haag, d.w.z. Holland.| Ja.",
  "Hr. Larsson bor t.ex. i Malmö, dvs. Sverige.| Hej.",
  "Prof. Nowak z ul. Długiej, m.in. Jan, mieszka np. w Łodzi.| Tak.",
  "Dr. Novak, npr. Ana, oz. Eva.| Da.",
  "Это г. Москва, ул. Ленина, д. 5.| См. рис. 3.| Он А. С. Пушкин.",
  "Prof. Demir, II. Mehmet ve oğlu.| Evet.",
  "Tn. Budi tinggal di Jl. Merdeka No. 5.| Ya.",
  "Ông ở TP. Hồ Chí Minh.| Vâng.",
  "التقى د. أحمد مع م. علي.| ثم ذهب.",
  "डॉ. सिंह आए।| वह गया।",
  "นายกเกิดเมื่อ พ.ศ. 2500 เวลา 10.30 น. ที่กรุงเทพฯ",
  "今天3.5元。|“真的吗？”|他说：“好。”|然后走了。",
  "「行こう。」|彼は言った。",
  "그는 갔다.| 응.| 그래.",
])("ends sentences only at their ends: %s", (marked) => {
  const sentences = marked.split("|").map((sentence) => sentence.trim());
  // Only the bars are removed, so the blanks around them still reach the splitter. The filter
  // drops the empty string after a final bar.
  expect(splitSentences(marked.replaceAll("|", ""))).toEqual(sentences.filter(Boolean));
});

// This text has no commas, so a long piece could not be cut later. If goesOn passed over every
// period before a small letter, one piece of 1299 characters would remain.
test("splits a text without capitals", () => {
  const sentences = splitSentences("i went home. ".repeat(100));
  expect(Math.max(...sentences.map(({ length }) => length))).toBeLessThan(200);
});

const clause = (length: number, end: string) => "x".repeat(length - 1) + end;
/**
 * With three blanks these clauses make 29 + 21 + 38 + 17 + 3 = 108. The 72 that follow would
 * exceed 150, so they start a new chunk.
 */
const english = [29, 21, 38, 17].map((length) => clause(length, ",")).join(" ");
/**
 * The joining commas bring the clauses to 11, 17, 10 and 19. The first three make 38, a fourth
 * would make 57 and pass 50, so it joins the last 13 to make 32.
 */
const chinese = [11, 17, 10, 19].map((length) => "字".repeat(length - 1));

test.each([
  ["English, with its blanks", `${english} ${clause(72, ".")}`, [108, 72]],
  ["Chinese", `${chinese.join("，")}，${"字".repeat(12)}。`, [38, 32]],
  ["Thai, whose sentences end with a blank", `${"ก".repeat(100)} ${"ข".repeat(80)}`, [100, 80]],
  ["a clause that is too long", "x".repeat(200), [200]],
])("joins the clauses of long sentences up to the maximum length: %s", (_, text, lengths) => {
  const chunks = splitSentences(text);
  expect(chunks.map((chunk) => chunk.length)).toEqual(lengths);
  // Blanks are left out of the comparison because chunks are trimmed and Chinese has none between
  // clauses.
  expect(chunks.join(" ").replace(/ /g, "")).toBe(text.replace(/ /g, ""));
});

test("splits a long sentence without changing its words and numbers", () => {
  const text = "There were frogs, ants,\tand 3,000 bugs: 개구리, 개미, 벌레";
  // A limit one below the length forces exactly one cut. The text is also divided after "3,", but
  // joining the parts without a separator restores "3,000" and the tab.
  expect(splitSentences(text, text.length - 1)).toEqual([
    "There were frogs, ants,\tand 3,000 bugs: 개구리, 개미,",
    "벌레",
  ]);
});

// "a b" fills the limit of 3 exactly. "abcd" is too long to join, so the strings collected before
// it are written out first, which keeps the order.
test.each([
  [["a", "b", "c"], 3, ["a b", "c"]],
  [["abc", "d"], 3, ["abc", "d"]],
  [["a", "abcd", "b", "c"], 3, ["a", "abcd", "b c"]],
  [undefined, 3, []],
])("merges %j up to %i", (strings, maxLength, merged) => {
  expect(mergeStringsByLength(strings, maxLength)).toEqual(merged);
});

test.each([
  ["whole sentences", ["One.", "Two, three, four."], 1],
  ["the beginning of the next one", ["One.", "Two, three, four.", "Five"], 1],
  ["an end, cut and joined in other ways", ["ee,four . ", "Five, “six.", "Sev"], 2],
  ["several speeches of one sentence", ["Five, “six. Seven.”"], 3],
  ["the middle of a sentence", ["three"], -1],
  ["no text", [], 0],
])("recognises a page's last sentence although the page ends with %s", (_, page, last) => {
  const queue = ["One.", "Two,three,four.", "Five,“six.", "Seven.”", "One."].map((text) => ({ text }));
  // findIndex gives the first index that matches. A page lying wholly inside a sentence matches
  // nowhere, since the sentence's end must be on the page; an empty page matches at once, at 0.
  expect(queue.findIndex((_, index) => checkReachPageEnd(index, queue, page))).toBe(last);
});
