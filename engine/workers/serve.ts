// The worker's side of `start.ts`. A worker's script ends with `export const jobs = serve({ … })`. The page imports
// only its type: `startWorker<typeof jobs>("name")`.

import "../polyfills";
import { resetMemory } from "../book/memory";
import { BookError } from "../host";
import { type EngineErrorText, engineErrorTexts } from "../protocol";

export type Jobs = Record<string, (...args: never[]) => unknown>;
export type Question = { job: string; args: unknown[] };
export type Answer<Value> = { value: Value } | { text: EngineErrorText; error: string };

const handed: Transferable[] = [];

/** Transfers a large object in a job's result to the page instead of copying it. The worker can't use it afterwards. */
export function handOver(large: Transferable): void {
  handed.push(large);
}

export function serve<J extends Jobs>(jobs: J): J {
  const answer = (message: Answer<unknown>) => self.postMessage(message, { transfer: handed.splice(0) });
  self.onmessage = async ({ data }: MessageEvent<{ job: string; args: never[] }>) => {
    resetMemory();
    try {
      answer({ value: await jobs[data.job]?.(...data.args) });
    } catch (error) {
      answer({
        text: error instanceof BookError ? error.text : engineErrorTexts.damaged,
        error: String(error),
      });
    }
  };
  return jobs;
}
