// Parses untrusted files in workers, so that the page stays responsive and the work can be aborted. All other scripts
// in this folder are workers: each passes its functions to `serve`, and the page calls them here.

import { BookError } from "../host";
import { engineErrorTexts } from "../protocol";
import type { Answer, Jobs, Question } from "./serve";

export interface Work<J extends Jobs> {
  /** Calls run one after the other. Arguments and results are copied by structured cloning. */
  call<Name extends keyof J & string>(
    job: Name,
    ...args: Parameters<J[Name]>
  ): Promise<Awaited<ReturnType<J[Name]>>>;
  /** Terminates the worker and frees its memory. The next call starts a new one. */
  end(): void;
}

interface Options<J extends Jobs> {
  /** Time limit for one call in milliseconds. After it, the worker is terminated and the call fails. */
  timeLimit?: number;
  /** Called first in every new worker, for example to send the file that later calls need. */
  prepare?(call: Work<J>["call"]): Promise<unknown>;
}

/** An unused worker is terminated after this time, since nothing tells a format's module that its book was closed. */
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
