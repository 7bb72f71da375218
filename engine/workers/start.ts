// Long work on foreign bytes runs in a worker, so that the page stays alive and the work can be ended.
// Every other script of this folder is one: it hands its functions to `serve`, and the page calls them here.

import { BookError } from "../host";
import { engineErrorTexts } from "../protocol";
import type { Answer, Jobs, Question } from "./serve";

export interface Work<J extends Jobs> {
  /** Calls run one after the other. Arguments and result are copied, as between windows. */
  call<Name extends keyof J & string>(
    job: Name,
    ...args: Parameters<J[Name]>
  ): Promise<Awaited<ReturnType<J[Name]>>>;
  /** Ends the worker and frees its memory. A later call starts another. */
  end(): void;
}

interface Options<J extends Jobs> {
  /** Milliseconds that one call may take; after them the worker is ended and the call fails. */
  timeLimit?: number;
  /** Runs first in every new worker: here a worker that keeps the file between calls gets it. */
  prepare?(call: Work<J>["call"]): Promise<unknown>;
}

/** A worker that nobody has called for so long is ended: books are not told when they are closed. */
const idleTime = 30_000;

export function startWorker<J extends Jobs>(
  name: string,
  { timeLimit = 30_000, prepare }: Options<J> = {},
): Work<J> {
  let worker: Worker | undefined;
  let queue: Promise<unknown> = Promise.resolve();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let interrupt: ((error: Error) => void) | undefined;

  function end(error = new Error("The work was ended")): void {
    clearTimeout(timer);
    worker?.terminate();
    worker = undefined;
    interrupt?.(error);
  }

  const ask: Work<J>["call"] = (job, ...args) =>
    new Promise((resolve, reject) => {
      if (!worker) throw new Error("The work was ended");
      interrupt = reject;
      clearTimeout(timer);
      timer = setTimeout(() => end(new BookError(engineErrorTexts.timeout)), timeLimit);
      worker.onerror = (event) => end(new Error(event.message || `The worker ${name} can't be loaded`));
      worker.onmessage = ({ data }: MessageEvent<Answer<Awaited<ReturnType<J[typeof job]>>>>) => {
        clearTimeout(timer);
        timer = setTimeout(() => end(), idleTime);
        if ("value" in data) resolve(data.value);
        else reject(new BookError(data.text, new Error(data.error)));
      };
      worker.postMessage({ job, args } satisfies Question);
    });

  async function awake(): Promise<void> {
    if (worker) return;
    worker = new Worker(new URL(`workers/${name}.js`, location.href));
    await prepare?.(ask).catch((error) => {
      end();
      throw error;
    });
  }

  return {
    call(job, ...args) {
      const answer = queue.then(awake).then(() => ask(job, ...args));
      queue = answer.catch(() => undefined);
      return answer;
    },
    end: () => end(),
  };
}
