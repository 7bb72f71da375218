// One import: turns the files that the add-book sheet receives into books, one after the other. Files that cannot be
// imported are reported and skipped.

import { createStore } from "zustand/vanilla";
import { createKey } from "@/kit/records/recordKey";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { createQueue } from "@/kit/util/serialQueue";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { analyzeBookTitle } from "@/services/account/readerApi";
import { ownReason } from "@/services/explainFailure";
import {
  bookOf,
  examineFile,
  importProblem,
  needsEngine,
  readFirstPage,
  saveImportedBook,
  uploadImportedBook,
} from "@/services/import/bookImport";
import { removeTemporaryCopies } from "@/services/import/temporaryCopies";
import { BookUtil } from "@/services/library/bookUtil";
import { findKeptKeys, joinKept, type KeptKeys } from "@/services/library/keptBooks";
import { hasDataSource } from "@/services/library/libraryFolders";
import { stageFile } from "@/services/localServer/stageFile";
import { toast } from "@/services/toast";
import { useBookStore } from "@/stores/bookStore";
import { fetchLibraryFiles } from "@/stores/libraryFiles";
import { type AddBookConfig, useManagerStore } from "@/stores/managerStore";
import { useNoteStore } from "@/stores/noteStore";
import { syncChanges } from "@/stores/requestSync";
import type { FoundInfo, ImportPage } from "./importPage";

export interface ImportState {
  /** The current step. */
  status: TextKey;
  /** The number of the current file, starting at 1; 0 while the files are being checked. */
  position: number;
  count: number;
  fileName: string;
  /** The number of all given files, and of those that have been imported. */
  givenCount: number;
  importedCount: number;
  /** Translated messages about files that could not be imported. */
  problems: readonly string[];
  isDone: boolean;
  /** The sheet stays open to show the problems until the user closes it. */
  isReport: boolean;
}

/** The largest number of lines in a toast. */
const MAX_TOAST_LINES = 3;
const REFRESH_INTERVAL = 1_000;

export class ImportRun {
  readonly state = createStore<ImportState>(() => ({
    status: "Component loading, please wait...",
    position: 0,
    count: 0,
    fileName: "",
    givenCount: 0,
    importedCount: 0,
    problems: [],
    isDone: false,
    isReport: false,
  }));
  private readonly inTurn = createQueue();
  private waitingLists = 0;
  private isClosed = false;
  private lastRefresh = 0;
  /** After a failed upload no others are tried, because without a network each book would wait for the retries. */
  private hasUploadFailed = false;
  private keptKeys: KeptKeys = new Map();
  /** The names of the imported books. */
  private readonly added: string[] = [];

  constructor(
    private readonly page: ImportPage,
    /** The shelf that the user is looking at. New books are added to it. */
    private readonly shelfOnScreen: () => string,
  ) {}

  /** Adds files to the import. They are processed after all earlier ones. */
  add(requests: readonly AddBookConfig[]): void {
    this.waitingLists += 1;
    const givenCount = this.state.getState().givenCount + requests.length;
    this.state.setState({ givenCount, isDone: false, isReport: false });
    void this.inTurn(async () => {
      await this.importFiles(await this.newBooksOf(requests));
      await removeTemporaryCopies(requests.map(({ path }) => path));
      this.waitingLists -= 1;
      if (this.waitingLists === 0 && !this.isClosed) this.finish();
    });
  }

  /** Cancels the import. The current book is not added. */
  close(): void {
    this.isClosed = true;
    if (!this.state.getState().isDone) this.tellResult();
    void showNewBooks();
  }

  private async newBooksOf(requests: readonly AddBookConfig[]): Promise<AddBookConfig[]> {
    await BookUtil.completeMd5s();
    const found: AddBookConfig[] = [];
    const untrashed: Book[] = [];
    for (const request of requests) {
      if (this.isClosed) return [];
      try {
        const answer = await examineFile(request);
        const isRepeated = !!request.md5 && found.some(({ md5 }) => md5 === request.md5);
        if (isRepeated) this.complain("This book already exists", request.bookName);
        else if (answer.kind === "new") found.push(request);
        else if (answer.kind === "restored") this.countBook(request.bookName);
        else if (answer.kind === "untrashed") untrashed.push(answer.book);
        else this.complain(answer.problem, answer.name);
      } catch (error) {
        console.error("A file could not be looked at:", error);
        this.complain(importProblem(error), request.bookName);
      }
    }
    this.tellOfUntrashed(untrashed);
    this.keptKeys = await findKeptKeys(found).catch((error): KeptKeys => {
      console.error("The notes of deleted books cannot be looked for", error);
      return new Map();
    });
    return found;
  }

  private tellOfUntrashed(books: readonly Book[]): void {
    if (books.length === 0) return;
    for (const { key } of books) this.putOnShelf(key);
    const names = books.slice(0, MAX_TOAST_LINES).map(({ name }) => shorten(name));
    const others = books.length > names.length ? ` (+${books.length - names.length})` : "";
    this.state.setState(({ importedCount }) => ({ importedCount: importedCount + books.length }));
    toast.success(`${i18n.t("Back from the trash")}: ${names.join(", ")}${others}`, { duration: 6_000 });
  }

  private async importFiles(requests: readonly AddBookConfig[]): Promise<void> {
    const before = this.state.getState().count;
    this.state.setState({ count: before + requests.length });
    let next = this.readFile(requests[0]);
    for (const [index, request] of requests.entries()) {
      if (this.isClosed) return;
      this.state.setState({ position: before + index + 1, fileName: shorten(request.bookName) });
      const [reading] = await next;
      // The engine reads one file at a time; it already reads the next one while this one is being saved.
      next = this.readFile(this.isClosed ? undefined : requests[index + 1]);
      try {
        if (reading.status === "rejected") throw reading.reason;
        await this.importFile(request, reading.value);
      } catch (error) {
        if (this.isClosed) return;
        console.error("A book could not be imported:", error);
        this.complain(ownReason(error, "Import failed"), request.bookName);
      }
      if (Date.now() - this.lastRefresh > REFRESH_INTERVAL) {
        await showNewBooks();
        this.lastRefresh = Date.now();
      }
    }
  }

  /**
   * Returns a settled result instead of rejecting, because the promise is awaited later, which would count as an
   * unhandled rejection.
   */
  private readFile(request: AddBookConfig | undefined): Promise<[PromiseSettledResult<FoundInfo>]> {
    const read = async () => {
      if (!request) return {};
      return needsEngine(request) ? this.askEngine(request) : readFirstPage(request);
    };
    return Promise.allSettled([read()]);
  }

  private async importFile(request: AddBookConfig, found: FoundInfo): Promise<void> {
    const kept = this.keptKeys.get(request.md5) ?? [];
    const book = bookOf(request, found, kept[0]);
    const hasOwnTitle = book.name !== request.bookName.replace(/\.[^.]*$/, "").normalize();
    const mayAsk = isOn("isAIAnalyzeTitle") && !isOn("isDisableAI") && useManagerStore.getState().isAuthed;
    if (!hasOwnTitle && mayAsk) {
      this.state.setState({ status: "Analyzing book title, please wait..." });
      const reply = await analyzeBookTitle(book.name);
      const analysed = reply?.code === 200 ? reply.data : null;
      if (analysed?.name)
        Object.assign(book, { name: analysed.name, author: analysed.author || book.author });
    }
    this.state.setState({ status: "Importing, please wait..." });
    const cover = typeof found.cover === "string" ? found.cover : "";
    if (!(await saveImportedBook(book, request.path, cover, () => !this.isClosed))) return;
    if (kept.length > 0) {
      await joinKept(kept, book.md5);
      await useNoteStore.getState().fetchNotes(true);
    }
    this.putOnShelf(book.key);
    this.countBook(book.name);
    if (found.isIncomplete) this.complain("Added, but part of this book is missing", request.bookName);
    if (this.hasUploadFailed || !useManagerStore.getState().isAuthed || !hasDataSource()) return;
    this.state.setState({ status: "Uploading book..." });
    this.hasUploadFailed = !(await uploadImportedBook(book));
  }

  private putOnShelf(key: string): void {
    const shelf = this.shelfOnScreen();
    if (!shelf) return;
    ConfigService.setMapConfig(shelf, key, "shelfList");
    useManagerStore.getState().fetchShelfList();
  }

  private countBook(name: string): void {
    this.state.setState(({ importedCount }) => ({ importedCount: importedCount + 1 }));
    this.added.push(shorten(name));
  }

  private async askEngine(request: AddBookConfig): Promise<FoundInfo> {
    const { path, size, md5, extension } = request;
    const name = `${md5 || createKey()}.${extension.toLowerCase()}`;
    const copies: string[] = [];
    try {
      return await this.page.readBook(request, async () => {
        const staged = await stageFile({ path, size, name }, useManagerStore.getState().serverUrl);
        if (staged.copy) copies.push(staged.copy);
        return staged.url;
      });
    } finally {
      await removeTemporaryCopies(copies);
    }
  }

  private complain(problem: TextKey, name: string): void {
    const text = `${i18n.t(problem)}: ${shorten(name)}`;
    this.state.setState(({ problems }) => ({ problems: [...problems, text] }));
  }

  /** Shows the result in a toast. Before that, the sheet shows the progress. */
  private tellResult(): void {
    const { givenCount: total, importedCount: count, problems } = this.state.getState();
    if (problems.length > 0) toast.error(problems.slice(0, MAX_TOAST_LINES).join("\n"));
    if (this.added.length === 0) return;
    const text =
      count === 1
        ? `${i18n.t("Added successfully")}: ${this.added[0]}`
        : i18n.t("Imported {{count}} of {{total}} files", { count, total });
    toast.success(text, { id: "addBook" });
  }

  private finish(): void {
    void showNewBooks();
    const { count, givenCount, importedCount, problems } = this.state.getState();
    const isReport = count > 0 ? problems.length > 0 && givenCount > 1 : problems.length > MAX_TOAST_LINES;
    if (!isReport) this.tellResult();
    this.state.setState({ isDone: true, isReport });
    if (importedCount > 0) syncChanges();
  }
}

/**
 * Reads the list of files before the books. Otherwise new books would briefly look as if they were only in the cloud.
 */
async function showNewBooks(): Promise<void> {
  await fetchLibraryFiles();
  await useBookStore.getState().fetchBooks();
  useManagerStore.getState().fetchRecentBookList();
}

const shorten = (name: string): string => name.slice(0, 50);
