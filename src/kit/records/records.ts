// The types of the library's records. Records read from the database are plain objects with the same fields, not
// instances.

import { createKey } from "./recordKey";

/** A calendar day in local time; January is month 1. */
export interface RecordDate {
  year: number;
  month: number;
  day: number;
}

export class Book {
  constructor(
    public key: string,
    public name: string,
    public author: string,
    public description: string,
    public md5: string,
    public cover: string,
    /** The file extension in upper case, such as "EPUB". */
    public format: string,
    public publisher: string,
    /** File size in bytes; 0 if unknown. */
    public size: number,
    public page: number,
    /** The path from which the file was imported. */
    public path: string,
    public charset: string,
    public published = "",
    public modified = "",
    public identifier = "",
    public language = "",
    public subject = "",
    public rights = "",
    public isbn = "",
    public layout = "",
  ) {}
}

/** What tells a book from others, also when these have its key. */
export type BookIdentity = Pick<Book, "key" | "md5" | "path">;

/** A note. With empty `notes` it is a plain highlight. */
export class Note {
  key: string;
  date: RecordDate;
  notes: string;

  constructor(
    public bookKey: string,
    public chapter: string,
    public chapterIndex: number,
    public text: string,
    /** The reading position when the note was made, a `BookLocation` as JSON. */
    public cfi: string,
    /** The selected text range as reported by the reader engine, as JSON. */
    public range: string,
    notes: string | undefined,
    public percentage: string,
    /** Style and colour, such as "background-#FEF3CD". Old notes hold a number from 0 to 7. */
    public color: string | number,
    public tag: string[],
  ) {
    const now = new Date();
    this.key = createKey(now.getTime());
    this.date = { year: now.getFullYear(), month: now.getMonth() + 1, day: now.getDate() };
    this.notes = notes || "";
  }
}

export class Bookmark {
  key = createKey();
  label: string;

  constructor(
    public bookKey: string,
    /** The bookmarked position, a `BookLocation` as JSON. */
    public cfi: string,
    label: string,
    public percentage: string,
    public chapter: string,
  ) {
    this.label = label.slice(0, 200);
  }
}

/** A reading position. All fields are strings, including numbers; an empty one counts as 0. */
export class BookLocation {
  constructor(
    public bookKey: string,
    public text: string,
    public chapterTitle: string,
    public chapterDocIndex: string,
    public chapterHref: string,
    public count: string,
    public percentage: string,
    public cfi: string,
    public page: string,
  ) {}
}

/** A service's settings as the user entered them. For a voice: the fields that select it. */
export type PluginConfig = Readonly<Record<string, string | undefined>>;

/** One voice of a speech service. */
export interface PluginVoice {
  /** The voice's id in the service's API. */
  name: string;
  gender: string;
  locale: string;
  displayName: string;
  /** The key of the service's `PluginRecord`. */
  plugin: string;
  config: PluginConfig;
}

/** A translation or speech service that the user has added. */
export interface PluginRecord {
  key: string;
  type: string;
  displayName: string;
  icon: string;
  version: string;
  config: Record<string, unknown>;
  autoValue?: string;
  langList?: unknown;
  voiceList?: unknown;
  scriptSHA256: string;
  script: string;
}

/** A word that the user has looked up. */
export interface WordRecord {
  key: string;
  bookKey: string;
  date: RecordDate;
  word: string;
  sentence: string;
  chapter: string;
}
