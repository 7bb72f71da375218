// What the readers, their panels and sheets share. Nothing is stored here: `fetch…` actions copy the settings into the
// store, and whoever changes a setting calls the matching one.

import type {
  BookLocation,
  ChapterItem,
  LocationLike,
  SearchHit,
  SelectionPosition,
  TextStyle,
} from "@engine/protocol";
import { getLocales } from "expo-localization";
import type { RefObject } from "react";
import { create } from "zustand";
import type { WebViewHandle } from "@/device/pages/webView";
import { getScreenBrightness } from "@/device/screen/screenBrightness";
import { everySecond } from "@/device/sound/clock";
import { getMediaVolume } from "@/device/sound/volume";
import type { Bookmark, Note } from "@/kit/records/records";
import { ConfigService, type StoredObject } from "@/kit/settings/configService";
import { pageColor } from "@/kit/settings/pageColor";
import { setting } from "@/kit/settings/setting";
import type { TextKey } from "@/locales/textKey";
import { DatabaseService } from "@/services/records/databaseService";

/** Holds the reader's web view while it is on the screen. */
export type WebViewRef = RefObject<WebViewHandle | null> | null;

/** A chapter's sentences for read-aloud, as one list and by paragraph. */
export interface AudioChapter {
  audioText: string[];
  rawAudioText: string[][];
}

/** A part of a page, or the address of a chapter that begins on it. */
export interface PageTarget {
  pagePart?: string;
  href?: string;
}

/** A background image of the user's. `name` is its file name in the folder `background/`. */
export interface CustomBackground {
  id: string;
  name: string;
  textColor: string;
  backgroundColor: string;
}

const list = (name: string) => ConfigService.getAllListConfig(name);

/** Fields that mirror a setting, with the function that reads it. */
const mirrors = {
  textColor: () => setting("textColor"),
  /** The colour behind the text, also if that is a picture. */
  backgroundColor: () => pageColor(),
  backgroundImage: () => setting("backgroundImage"),
  textColorList: () => list("textColorList"),
  backgroundColorList: () => list("backgroundColorList"),
  fontFamily: () => setting("fontFamily"),
  /** The font for Chinese, Japanese and Korean text. */
  subFontFamily: () => setting("subFontFamily"),
  /** The page margin, on all devices. */
  mobileMargin: () => Math.trunc(setting("mobileMargin")),
  footerMargin: () => Math.trunc(setting("footerMargin")),
  speechLanguage: () => setting("speechLanguage") || getLocales()[0]?.languageTag || "zh-CN",
  speechVoice: () => setting("speechVoice"),
  speechEngine: () => setting("speechEngine"),
};

type Mirrored = { [Field in keyof typeof mirrors]: ReturnType<(typeof mirrors)[Field]> };

const readMirrors = () =>
  Object.fromEntries(Object.entries(mirrors).map(([field, read]) => [field, read()])) as Mirrored;

/** What belongs to the open book. `resetBook` puts all of it back when a book opens and when it is left. */
const bookState = {
  /** The reader engine's web view. Null unless a book stands in it: panels then skip their commands. */
  webviewRef: null as WebViewRef,
  /** The open page of the reader menu: "theme", "setting", "content", "note" or "bookmark". */
  actionMode: "",
  /** Despite its name it hides all controls: the header bar and the round buttons. */
  isHideFloatingButton: true,
  /** A message in the reader's header. */
  readerHeaderTitle: "" as TextKey | "",

  /** Where the book opens instead of at its saved position. Set before the book is opened. */
  jumpPosition: null as LocationLike | null,
  /**
   * Set while the reader only looks at the note that has opened the book, at `since`: the saved place stays where they
   * were reading. `place` is null until the engine has reported it.
   */
  visit: null as { place: BookLocation | null; since: number } | null,
  /** Where the reader has opened the book, or last saved its place. A sync may have brought another one since. */
  ownPlace: null as LocationLike | null,
  /** Where the reader was before a jump. */
  returnPosition: null as LocationLike | null,
  isShowReturnButton: false,
  /** The next page change is the jump's own. */
  isJumping: false,
  /** 0 to 100, with two decimals. */
  percentage: 0,
  currentChapter: "",
  currentChapterDocIndex: 0,
  /** What to show of that page, for a reader that works without the engine. */
  pageTarget: null as PageTarget | null,
  currentChapterList: [] as readonly ChapterItem[],
  /** By the `href` of the contents entry. */
  chapterPages: {} as Readonly<Record<string, number>>,
  /** How the text looks, for the settings that are left to the book. */
  textStyle: null as TextStyle | null,
  /** Of a book that is read without the engine. */
  pageCount: 0,
  /** The page on show has a bookmark. */
  isShowBookmark: false,
  currentBookmark: null as Bookmark | null,
  /** Null as long as a search has found nothing. */
  searchResult: null as readonly SearchHit[] | null,
  /** What a search looks for; "" once it is done. */
  searchTerm: "",

  selectedText: "",
  selectedSentence: "",
  /** The engine's own record; a note gives it back to the engine. */
  selectedRange: null as unknown,
  selectedChapterDocIndex: 0,
  /** The place of the selection itself, for the note that may be made of it. */
  selectedLocation: null as BookLocation | null,
  menuPosition: null as SelectionPosition | null,
  isShowSelectionMenu: false,
  /** The note in the note editor. */
  currentSelectedNote: null as Note | null,
  aiToolDraft: "",
  aiToolMode: "ask" as "ask" | "chat",

  isAudioPlaying: false,
  audioStartSentence: "",
  /** The sentences on the page. */
  visibleNodeList: [] as readonly string[],
  /** The sentences of the chapter. */
  audioNodeList: null as readonly string[] | null,
  /** The sentence in `audioNodeList` with which the page on show begins: reading aloud starts there. */
  audioStartIndex: 0,
  /** The document that these sentences come from. */
  audioChapterDocIndex: 0,
  /** The same sentences by paragraph. */
  rawNodeList: [] as readonly (readonly string[])[],
  /** The chapters that follow, for reading aloud while the app is in the background. */
  backgroundAudioNodeList: null as readonly AudioChapter[] | null,
  /** The document that those chapters follow. */
  backgroundChapterDocIndex: 0,
};

/** What stays when a book is left: settings, facts about the device, and the sleep timer. */
const lastingState = {
  speechSpeed: setting("speechSpeed"),
  /** Seconds until read-aloud stops by itself. A listener who goes on with another book falls asleep all the same. */
  timerValue: 0,
  /** The user's pictures by name. */
  customBackgrounds: null as StoredObject<CustomBackground> | null,
  backgroundList: [] as readonly string[],
  /** What the brightness slider shows, in per cent. */
  systemBrightness: 20,
  /** The device's media volume, 0 to 1. */
  currentVolume: 0.1,
  defaultTranslator: "" as string | undefined,
  defaultDictionary: "" as string | undefined,
};

type BookState = typeof bookState;
type State = Mirrored & BookState & typeof lastingState;

const set = <Field extends keyof State>(field: Field, value: State[Field]): State[Field] => {
  useReaderStore.setState({ [field]: value } as Pick<State, Field>);
  return value;
};

const capital = (name: string) => name.charAt(0).toUpperCase() + name.slice(1);

type Settable = Omit<BookState, "currentSelectedNote"> &
  Pick<typeof lastingState, "speechSpeed" | "timerValue">;
type Setters = {
  [Field in keyof Settable as `set${Capitalize<Field>}`]: (value: Settable[Field]) => void;
};
const setters = Object.fromEntries(
  [...Object.keys(bookState), "speechSpeed", "timerValue"].map((field) => [
    `set${capital(field)}`,
    (value: unknown) => useReaderStore.setState({ [field]: value }),
  ]),
) as unknown as Setters;

type Fetchers = { [Field in keyof Mirrored as `fetch${Capitalize<Field>}`]: () => void };
const fetchers = Object.fromEntries(
  Object.entries(mirrors).map(([field, read]) => [
    `fetch${capital(field)}`,
    () => useReaderStore.setState({ [field]: read() }),
  ]),
) as unknown as Fetchers;

let askedNote = "";

const actions = {
  /** Leaves nothing of a book but what the next one is given in `kept`. */
  resetBook(kept: Partial<BookState> = {}): void {
    askedNote = "";
    useReaderStore.setState({ ...bookState, ...kept });
  },

  /** The empty key closes the note. */
  async setCurrentSelectedNote(key: string): Promise<void> {
    askedNote = key;
    const note = key ? await DatabaseService.getRecord(key, "notes") : null;
    // Another one may have been asked for meanwhile, or the book left.
    if (askedNote === key) set("currentSelectedNote", note);
  },

  fetchBackgroundList: () => set("backgroundList", list("backgroundList")),
  fetchCustomBackgrounds: () =>
    set("customBackgrounds", ConfigService.getAllObjectConfig<CustomBackground>("customBackgrounds")),
  fetchDefaultTranslator: () => set("defaultTranslator", ConfigService.getReaderConfig("defaultTranslator")),
  fetchDefaultDictionary: () => set("defaultDictionary", ConfigService.getReaderConfig("defaultDictionary")),
  // The misspelt name is kept because others use it.
  fetchCurerntVolume: async () => set("currentVolume", await getMediaVolume()),

  /** Call it when another book's settings apply: some books have a style of their own. */
  fetchSettings: (): void => useReaderStore.setState(readMirrors()),

  async fetchSystemBrightness(): Promise<void> {
    try {
      const shown = Math.round((await getScreenBrightness()) * 100) || 20;
      const chosen = Number.parseInt(setting("systemBrightness"), 10);
      set("systemBrightness", Number.isNaN(chosen) ? shown : chosen);
    } catch (error) {
      console.error("Failed to get system brightness:", error);
      set("systemBrightness", 20);
    }
  },

  /** Stops read-aloud after so many seconds. Another call replaces a running countdown. */
  startTimer(seconds: number): void {
    stopClock();
    set("timerValue", seconds);
    const start = Date.now();
    stopClock = everySecond(() => {
      // Measured by the clock, as timer ticks are delayed in the background.
      const left = seconds - Math.floor((Date.now() - start) / 1_000);
      if (left >= 0) {
        set("timerValue", left);
        return;
      }
      stopClock();
      useReaderStore.setState({ isAudioPlaying: false, timerValue: 0 });
    });
  },
  stopTimer: (): void => stopClock(),
};

let stopClock = (): void => {};

export const useReaderStore = create<State & Setters & Fetchers & typeof actions>()(() => ({
  ...readMirrors(),
  ...bookState,
  ...lastingState,
  ...setters,
  ...fetchers,
  ...actions,
}));
