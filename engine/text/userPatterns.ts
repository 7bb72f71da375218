// Patterns that users wrote, tried on texts. Any such pattern may run for ever, so this happens in a
// thread of its own, which is ended when it takes too long.

/** A match as plain data: the whole match, then the groups. */
export interface PatternMatch {
  index: number;
  groups: (string | undefined)[];
}

const timeLimit = 1000;

// One text after another: where a rule finds far too much, the first finds are enough.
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

  /** All matches in each text; none for a pattern that is no valid one or that once took too long. */
  async find(source: string, texts: string[], most = 5000): Promise<PatternMatch[][]> {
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
  // The worker has fetched its script when it answers or fails; until then the address has to stay.
  worker.addEventListener("message", () => URL.revokeObjectURL(url), { once: true });
  return worker;
}
