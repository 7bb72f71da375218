// The schemas of the replies from the server's services for the reader.

import * as v from "valibot";

const text = v.nullish(v.string(), "");
const list = <Entry extends v.GenericSchema>(entry: Entry) => v.optional(v.array(entry), []);
/** With a used-up quota: seconds until it is reset. */
const ttl = v.nullish(v.number());

const dictionaryEntry = v.object({
  /** The headword, where it is not the word that was asked for. */
  word: v.optional(v.nullable(v.string())),
  pronunciation: text,
  /** The address of a recording. */
  audio: text,
  form: list(v.string()),
  meaning: list(
    v.object({
      type: text,
      definition: text,
      examples: list(v.object({ sentence: text, translation: text })),
    }),
  ),
  comparison: list(v.object({ word_to_compare: text, analysis: text })),
});

const bookMetadataItem = v.object({
  key: v.nullish(v.union([v.string(), v.number()]), ""),
  name: text,
  author: text,
  publisher: text,
  /** May hold HTML tags. */
  description: text,
  pub_date: text,
  cover: text,
  language: text,
  categories: text,
  isbn: text,
  pages: v.nullish(v.union([v.string(), v.number()]), ""),
  rating: v.nullish(v.number(), 0),
  rating_source: text,
  rating_count: v.nullish(v.number(), 0),
});

export type DictionaryEntry = v.InferOutput<typeof dictionaryEntry>;
export type BookMetadataItem = v.InferOutput<typeof bookMetadataItem>;

export const readerReplies = {
  dictionary: v.array(dictionaryEntry),
  /** Null for a text without one. `language` is the English name of what they are translated from. */
  translations: v.object({ texts: v.array(v.nullable(v.string())), language: text }),
  sentences: v.object({ sentences: list(v.object({ text: v.string(), role: text })), ttl }),
  /** Its English name. */
  language: v.object({ language: v.string() }),
  /** Meanings by the app's language codes. */
  definitions: v.object({
    results: v.array(v.object({ word: v.string(), meanings: v.record(v.string(), v.string()) })),
  }),
  voices: v.object({
    voices: v.array(
      v.object({ name: v.string(), gender: v.string(), displayName: v.string(), locale: v.string() }),
    ),
  }),
  /** The sound as a data address. */
  audio: v.object({ audio_base64: text, ttl }),
  recognised: v.object({ text }),
  metadata: v.nullish(v.array(bookMetadataItem)),
  title: v.object({ name: text, author: text }),
};
