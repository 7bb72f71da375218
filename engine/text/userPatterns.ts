// Runs regular expressions written by the user. They may take for ever, so they run in a worker
// that is terminated after a time limit.

/** A match as plain data: the whole match, then its groups. */
export interface PatternMatch {
  index: number;
  groups: (string | undefined)[];
}

const timeLimit = 1000;

// One text at a time: if a rule matches far too often, the first matches are enough.
const script = `onmessage = ({ data: { source, texts, most } }) => {
  let left = most;
  postMessage(texts.map((text) => {
    const found = [];
    for (const match of text.matchAll(new RegExp(source, "g"))) {
      if (left-- <= 0) break;
      found.push({ index: match.index, groups: [...match] });
    }
    return found;
  }));
};`;

export class UserPatterns {
  #worker: Worker | undefined;
  readonly #stopped = new Set<string>();
  #last: Promise<unknown> = Promise.resolve();

  /** All matches in each text; none if the pattern is invalid or has exceeded the time limit before. */
  find(source: string, texts: string[], most = 5000): Promise<PatternMatch[][]> {
    // One search at a time, so that none waits for another while its own time runs.
    const found = this.#last.then(() => this.#find(source, texts, most));
    this.#last = found;
    return found;
  }

  async #find(source: string, texts: string[], most: number): Promise<PatternMatch[][]> {
    if (!texts.length || this.#stopped.has(source)) return [];
    const worker = this.#worker ?? startWorker();
    this.#worker = worker;
    let timer: ReturnType<typeof setTimeout> | undefined;
    try {
      return await new Promise<PatternMatch[][]>((resolve, reject) => {
        timer = setTimeout(() => reject(new Error("it takes too long")), timeLimit);
        worker.onmessage = ({ data }: MessageEvent<PatternMatch[][]>) => resolve(data);
        worker.onerror = (event) => reject(new Error(event.message));
        worker.postMessage({ source, texts, most });
      });
    } catch (error) {
      console.warn("A pattern is not used:", source, error);
      this.#stopped.add(source);
      this.close();
      return [];
    } finally {
      clearTimeout(timer);
    }
  }

  close(): void {
    this.#worker?.terminate();
    this.#worker = undefined;
  }
}

function startWorker(): Worker {
  const url = URL.createObjectURL(new Blob([script], { type: "text/javascript" }));
  const worker = new Worker(url);
  // The URL must stay valid until the worker has loaded its script, which is certain once it answers or fails.
  worker.addEventListener("message", () => URL.revokeObjectURL(url), { once: true });
  return worker;
}
