// What the language model is asked for the reader: translations, dictionary entries, answers, speakers, titles.

import * as v from "valibot";
import { ConvertLangMap } from "../../src/kit/config/convertLangMap";
import { sessionOf } from "../accounts/sessions";
import { type Call, MB, type Routes, type Streams, textUpTo } from "../base/api";
import type { Parts } from "../base/parts";
import { askForJson, type Message, streamAnswer } from "./languageModel";
import { translateTexts } from "./translateTexts";

const text = v.string();
/**
 * Null and a missing field both become an empty string, so the code below can test such a value or
 * put it into a prompt without a null case.
 */
const known = v.nullish(text, "");
const name = v.nullish(textUpTo(100), "");
const languages = { from: name, to: name };

/**
 * The leading space belongs to the phrase, so a prompt reads well with or without it: "German"
 * gives " from German", while an empty name or one that begins with "auto", in either case, gives
 * nothing.
 */
const source = (from: string) => (from && !/^auto/i.test(from) ? ` from ${from}` : "");
/**
 * The instructions and the user's words go in separate messages, so a text that itself sounds like
 * an instruction is still sent as the user's.
 */
const told = (system: string, user: string): Message[] => [
  { role: "system", content: system },
  { role: "user", content: user },
];

/**
 * Each entry pairs the shape of a body with a function that turns the checked body into messages;
 * the generator made by `stream` does the rest.
 */
export function languageStreams(parts: Parts): Streams {
  const stream = <Body>(shape: v.GenericSchema<unknown, Body>, messagesOf: (body: Body) => Message[]) =>
    async function* (call: Call) {
      // The result is dropped, so the check works by throwing. It stands before the body is read.
      // As this is a generator, it runs when the first piece is asked for, not when the route is
      // called.
      sessionOf(parts, call);
      yield* streamAnswer(parts.settings, messagesOf(await call.json(shape, 2 * MB)), call.gone);
    };

  return {
    "pro/reader/get_llm_trans_stream": stream(v.object({ text, ...languages }), ({ text, from, to }) =>
      told(`Translate the user's text${source(from)} into ${to}. Give the translation only.`, text),
    ),

    "pro/reader/get_llm_sum_stream": stream(v.object({ text, to: name }), ({ text, to }) =>
      told(`Summarise the user's text in ${to}, in a few sentences.`, text),
    ),

    "pro/reader/get_llm_dict_stream": stream(
      v.object({ word: text, sentence: known, is_full_analysis: v.nullish(v.boolean()), ...languages }),
      ({ word, sentence, is_full_analysis, from, to }) => {
        // Null or a missing flag counts as false and gives the brief entry.
        const wanted = is_full_analysis
          ? "its pronunciation, all its meanings with examples, its forms, its origin and similar words"
          : "its pronunciation and what it means here, briefly";
        const task = `You are a dictionary. Explain the user's word${source(from)} in ${to}, in Markdown: ${wanted}.`;
        // With no sentence the message is the bare word; otherwise the sentence follows after a
        // blank line, so the model can tell the word from its context.
        return told(task, sentence ? `${word}\n\nIt stands in: ${sentence}` : word);
      },
    ),

    "pro/reader/get_llm_answer_stream": stream(
      v.object({
        text: known,
        question: text,
        history: v.nullish(v.array(v.object({ role: text, content: text })), []),
        to: name,
      }),
      ({ text, question, history, to }) => [
        {
          role: "system",
          content: `You help somebody who is reading a book. Answer in the language of the question.${
            to && ` A question that only quotes the book is answered in ${to}.`
          }${text && `\n\nThe chapter that they are reading:\n${text}`}`,
        },
        // The app's history ends with the question.
        ...(history.at(-1)?.content === question ? history.slice(0, -1) : history).map(
          ({ role, content }): Message => ({ role: role === "user" ? role : "assistant", content }),
        ),
        { role: "user", content: question },
      ],
    ),
  };
}

/**
 * Just the list of meanings and each definition are required. The other lists become empty when
 * the model omits them, so the app can go through them without a check.
 */
const dictionaryEntry = v.object({
  pronunciation: known,
  form: v.nullish(v.array(text), []),
  meaning: v.array(
    v.object({
      type: known,
      definition: text,
      examples: v.nullish(v.array(v.object({ sentence: text, translation: known })), []),
    }),
  ),
  comparison: v.nullish(v.array(v.object({ word_to_compare: text, analysis: text })), []),
});

// Without a cover, an ISBN or a rating: a model would invent them.
const book = v.object({
  name: text,
  author: known,
  publisher: known,
  description: known,
  pub_date: known,
  language: known,
  categories: known,
});

export function languageRoutes(parts: Parts): Routes {
  // The routes below begin with this: session first, then the body, typed by the shape it has
  // passed.
  async function read<Body>(call: Call, shape: v.GenericSchema<unknown, Body>): Promise<Body> {
    sessionOf(parts, call);
    return call.json(shape, 2 * MB);
  }
  // The type of the answer follows from the shape, so a route that needs another field has to add
  // it to its shape.
  const ask = <Answer>(call: Call, task: string, input: unknown, shape: v.GenericSchema<unknown, Answer>) =>
    askForJson(parts.settings, { task, input, shape }, call.gone);

  return {
    async "pro/reader/get_llm_dict"(call) {
      const { word, from, to } = await read(call, v.object({ word: text, ...languages }));
      const task = `Write the dictionary entry of the word${source(from)}, explained in ${to}, as {"pronunciation": IPA,
        "form": [inflections], "meaning": [{"type": part of speech, "definition", "examples": [{"sentence", "translation"}]}],
        "comparison": [{"word_to_compare", "analysis"}]}.`;
      // The single entry goes out as a list of one.
      return [await ask(call, task, { word }, dictionaryEntry)];
    },

    async "pro/reader/get_llm_batch_trans"(call) {
      const { texts, from, to } = await read(call, v.object({ texts: v.array(text), ...languages }));
      // The whole phrase is passed, not the bare name, because `translateTexts` puts it directly
      // behind the word "text" in its own prompt.
      return translateTexts(parts.settings, { texts, from: source(from), to }, call.gone);
    },

    async "pro/reader/get_llm_split_sentence"(call) {
      const { texts } = await read(call, v.object({ texts: v.array(v.object({ text, index: v.number() })) }));
      const task = `These are the sentences of a story. For each one with direct speech, cut it into parts that together
        are its unchanged text, and name who speaks each part: "male", "female", "child" or "narrator". Leave out the
        other sentences. Write {"sentences": [{"number", "parts": [{"text", "role"}]}]}.`;
      const shape = v.object({
        sentences: v.array(v.object({ number: v.number(), parts: v.array(v.object({ text, role: text })) })),
      });
      // The number is the position in the request and therefore unique. The caller's `index` may
      // repeat, as several sentences can share a paragraph, so it cannot serve as the key.
      const numbered = texts.map(({ text, index }, number) => ({ number, paragraph: index, text }));
      const { sentences } = await ask(call, task, numbered, shape);
      // If the model gives a number twice, the later parts win; a number that was not asked for is
      // never looked up.
      const partsOf = new Map(sentences.map(({ number, parts }) => [number, parts]));
      return {
        // The listener hears the book, whatever the model has made of it.
        sentences: numbered.flatMap(({ number, text }) => {
          // A sentence that the model has left out gets an empty list here, which fails the
          // comparison below unless the sentence itself is blank.
          const cut = partsOf.get(number)?.filter((part) => part.text.trim()) ?? [];
          // Blanks are ignored because cutting loses them: “Go,” and "she said." still match “Go,”
          // she said. One changed word makes the whole sentence the narrator's.
          const isFaithful = withoutBlanks(cut.map((part) => part.text).join("")) === withoutBlanks(text);
          return isFaithful ? cut : [{ text, role: "narrator" }];
        }),
      };
    },

    async "pro/reader/detect_language"(call) {
      // The beginning is enough to tell a language, and keeps the request small for a whole
      // chapter.
      const sample = (await read(call, v.object({ text }))).text.slice(0, 1000);
      const task = `Name the language of the text, as {"language": its English name}.`;
      return ask(call, task, { text: sample }, v.object({ language: text }));
    },

    async "pro/reader/analyze_text"(call) {
      const { texts, level, lang, to } = await read(
        call,
        v.object({ texts: v.array(text), level: name, lang: name, to: name }),
      );
      const task = `Find the words in these texts (language "${lang}") that a learner at the level "${level}" does not know
        yet, at most 150. Write {"results": [{"word": as it stands in the text, "meaning": what it means there, in a few plain
        words of ${ConvertLangMap[to] ?? "English"}}]}.`;
      const shape = v.object({ results: v.array(v.object({ word: known, meaning: known })) });
      const { results } = await ask(call, task, { texts }, shape);
      // The shape turns a missing word or meaning into an empty string instead of failing the
      // whole answer; such halves are dropped here.
      const whole = results.filter(({ word, meaning }) => word && meaning);
      // The meaning is keyed by the language asked for: "fr" gives { fr: … }. An empty `to` gives
      // "en", in line with the English that the task then falls back to.
      return { results: whole.map(({ word, meaning }) => ({ word, meanings: { [to || "en"]: meaning } })) };
    },

    async "pro/reader/get_book_metadata"(call) {
      const wanted = await read(call, v.object({ name: text, author: known }));
      const task = `List up to five published books that you know and that match this name and author, as {"books":
        [{"name", "author", "publisher", "description", "pub_date": "YYYY-MM-DD", "language", "categories"}]}, all texts.
        Leave out every field that you are not sure of. If you know no such book, the list is empty.`;
      const { books } = await ask(call, task, wanted, v.object({ books: v.array(book) }));
      // Keys count from "1" in the order of the answer. The shape has no `key` and valibot drops
      // unknown fields, so the spread cannot overwrite it.
      return books.map((found, place) => ({ key: String(place + 1), ...found }));
    },

    async "pro/reader/analyze_book_title"(call) {
      const wanted = await read(call, v.object({ title: text }));
      const task = `This is the name of a book's file. Take the book's title and its author out of it, without what sites
        and tools have added, as {"name", "author"}. The author is empty unless the file's name holds it.`;
      return ask(call, task, wanted, v.object({ name: text, author: known }));
    },
  };
}

/**
 * Defined below its use, which works because the routes run after the module has been evaluated.
 * Line breaks count as blanks too.
 */
const withoutBlanks = (text: string): string => text.replace(/\s/g, "");
