// An open PDF file. Only what the requested pages need is loaded, by range requests. Scripts, forms and
// actions in the file are never executed.

import {
  getDocument,
  PDFDataRangeTransport,
  type PDFDocumentProxy,
  type PDFPageProxy,
  PDFWorker,
} from "pdfjs-dist/legacy/build/pdf.mjs";
import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";
import { fetchRange } from "../ranges";

export interface PdfSource {
  url: string;
  size: number;
  /** The beginning of the file. */
  bytes: Uint8Array;
  password: string;
}

/** The library keeps all bytes that it has loaded. Beyond this limit, the file is opened again to free them. */
const mostRead = 24_000_000;
/** The number of pages whose decoded pictures are kept, so that they can be painted again at another size. */
const keptPages = 2;

const beside = (path: string) => new URL(path, location.href).href;

let spare: Worker | undefined;

/** Starts a worker in advance, so that it loads while the app is preparing the book. */
export function prepareWorker(started?: Worker): Worker {
  spare ??= started ?? new Worker(beside("workers/pdf.js"));
  return spare;
}

/** An opened file with a worker of its own. */
class Opening extends PDFDataRangeTransport {
  readonly document: Promise<PDFDocumentProxy>;
  /** The number of bytes that have been loaded for pages. */
  read = 0;
  isEnded = false;
  readonly #worker = prepareWorker();
  readonly #destroy: () => Promise<void>;
  readonly #waiting = new Set<(error: unknown) => void>();
  #isRetired = false;

  constructor(private readonly source: PdfSource) {
    super(source.size, source.bytes.slice(), true);
    spare = undefined;
    this.#worker.onerror = (event) => this.end(new Error(event.message || "The PDF worker can't be loaded"));
    const task = getDocument({
      range: this,
      worker: PDFWorker.create({ port: this.#worker, verbosity: 0 }),
      password: source.password,
      disableAutoFetch: true,
      disableStream: true,
      isEvalSupported: false,
      verbosity: 0,
      cMapUrl: beside("pdf/cmaps.zip/"),
      iccUrl: beside("pdf/iccs/"),
      standardFontDataUrl: beside("pdf/standard_fonts/"),
      wasmUrl: beside("pdf/wasm/"),
    });
    this.#destroy = () => task.destroy();
    this.document = task.promise.then((document) => {
      this.read = 0;
      return document;
    });
  }

  override requestDataRange(start: number, end: number): void {
    this.read += end - start;
    fetchRange(this.source.url, start, end)
      .then(({ bytes }) => this.isEnded || this.onDataRange(start, bytes))
      // The library would wait for these bytes for ever.
      .catch((error) => this.end(error));
  }

  use<T>(task: (document: PDFDocumentProxy) => Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      this.#waiting.add(reject);
      this.document
        .then(task)
        .then(resolve, reject)
        .finally(() => {
          this.#waiting.delete(reject);
          if (this.#isRetired) this.retire();
        });
    });
  }

  /** Closes the file as soon as nobody uses it any more. */
  retire(): void {
    this.#isRetired = true;
    if (!this.#waiting.size) this.end();
  }

  end(reason: unknown = new DOMException("The file was closed", "AbortError")): void {
    if (this.isEnded) return;
    this.isEnded = true;
    for (const reject of this.#waiting) reject(reason);
    // The library removes its fonts only after an answer from the worker, which a busy one never gives.
    const patience = new Promise((resolve) => setTimeout(resolve, 1000));
    void Promise.race([this.#destroy().catch(() => undefined), patience]).then(() =>
      this.#worker.terminate(),
    );
  }
}

export class PdfFile {
  #opening: Opening;
  #painted: PDFPageProxy[] = [];
  #isClosed = false;
  pageCount = 0;

  private constructor(private readonly source: PdfSource) {
    this.#opening = new Opening(source);
  }

  static async open(source: PdfSource): Promise<PdfFile> {
    if (!source.size) throw new BookError(engineErrorTexts.damaged);
    const file = new PdfFile(source);
    try {
      file.pageCount = await file.withDocument(async ({ numPages }) => numPages);
      if (!file.pageCount) throw new Error("The file has no pages");
      return file;
    } catch (error) {
      file.close();
      if (error instanceof BookError) throw error;
      const isLocked = error instanceof Error && error.name === "PasswordException";
      throw new BookError(isLocked ? engineErrorTexts.password : engineErrorTexts.damaged, error);
    }
  }

  /** The task must not keep any object of the library, since the file may be opened again after it. */
  withDocument<T>(task: (document: PDFDocumentProxy) => Promise<T>): Promise<T> {
    if (this.#isClosed) return Promise.reject(new DOMException("The file was closed", "AbortError"));
    if (this.#opening.isEnded || this.#opening.read > mostRead) {
      this.#opening.retire();
      this.#opening = new Opening(this.source);
      this.#painted = [];
    }
    return this.#opening.use(task);
  }

  withPage<T>(
    index: number,
    task: (page: PDFPageProxy, document: PDFDocumentProxy) => Promise<T>,
  ): Promise<T> {
    return this.withDocument(async (document) => task(await document.getPage(index + 1), document));
  }

  /** Frees the decoded data of all but the last few painted pages. */
  notePainted(page: PDFPageProxy): void {
    this.#painted = [...this.#painted.filter((other) => other !== page), page];
    for (const old of this.#painted.splice(0, this.#painted.length - keptPages)) old.cleanup();
  }

  close(): void {
    this.#isClosed = true;
    this.#opening.end();
  }
}
