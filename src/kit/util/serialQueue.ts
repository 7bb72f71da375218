/** Runs async work one after another: starts it when all earlier work has ended, and returns its result. */
export type SerialQueue = <Result>(work: () => Result | Promise<Result>) => Promise<Result>;

/** Creates a queue. If a task fails, only its caller gets the error, and the next task still runs. */
export function createQueue(): SerialQueue {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const turn = last.then(work);
    last = turn.catch(() => {});
    return turn;
  };
}
