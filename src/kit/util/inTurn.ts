/** Runs work after all that was handed in before has ended, and answers what the work answers. */
export type InTurn = <Result>(work: () => Result | Promise<Result>) => Promise<Result>;

/** A line of its own. A failure is its caller's; those behind it go on. */
export function turns(): InTurn {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const turn = last.then(work);
    last = turn.catch(() => {});
    return turn;
  };
}
