// The library's records. What storage gives back are plain objects with the same fields.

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
    /** The file extension in upper case. */
    public format: string,
    public publisher: string,
    /** Bytes; 0 means unknown. */
    public size: number,
    public page: number,
    /** Where the file came from. */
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

/** A note, or a highlight when `notes` is empty. */
export class Note {
  key: string;
  date: RecordDate;
  notes: string;

  constructor(
    public bookKey: string,
    public chapter: string,
    public chapterIndex: number,
    public text: string,
    /** The book's position when the note was made, a `BookLocation` as JSON text. */
    public cfi: string,
    /** The selected range as the reader engine reported it, as JSON text. */
    public range: string,
    notes: string | undefined,
    public percentage: string,
    /** Style and colour, such as "background-#FEF3CD"; old notes hold a number from 0 to 7. */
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
    /** The marked position, a `BookLocation` as JSON text. */
    public cfi: string,
    label: string,
    public percentage: string,
    public chapter: string,
  ) {
    this.label = label.slice(0, 200);
  }
}

/** A reading position. All fields are text, numbers too: a missing one counts as 0. */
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

/** A service's settings as the user entered them; in a voice, with the fields that choose it. */
export type PluginConfig = Readonly<Record<string, string | undefined>>;

/** One voice of a speech service. */
export interface PluginVoice {
  /** What the service calls it. */
  name: string;
  gender: string;
  locale: string;
  displayName: string;
  /** The service's key. */
  plugin: string;
  config: PluginConfig;
}

/** A translation or speech service that the user set up. */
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

/** A word that was looked up. */
export interface WordRecord {
  key: string;
  bookKey: string;
  date: RecordDate;
  word: string;
  sentence: string;
  chapter: string;
}
