// Limits how many transfers run in parallel on one drive, counts them for the progress display, and skips the rest of a
// batch once one of them has failed for good.

export interface QueueStats {
  total: number;
  completed: number;
  pending: number;
  running: number;
  hasFailedTasks: boolean;
}

export class TaskQueue {
  /** While this is set, no task starts. */
  hasFailedTasks = false;
  /** Bytes of the running download, or of the last one. */
  downloadedSize = 0;
  private queue: ((isDropped: boolean) => void)[] = [];
  private runningTasks = 0;
  private totalTasks = 0;
  private completedTasks = 0;

  constructor(private readonly maxConcurrency: number) {}

  /** The task's result; undefined when it was skipped after a failure, or dropped. */
  addTask<Result>(task: () => Promise<Result>): Promise<Result | undefined> {
    this.totalTasks += 1;
    if (this.hasFailedTasks) return Promise.resolve(undefined);
    return new Promise((resolve) => {
      this.queue.push((isDropped) => resolve(isDropped ? undefined : this.run(task)));
      this.runNext();
    });
  }

  clearQueue(): void {
    for (const release of this.queue.splice(0)) {
      this.completedTasks += 1;
      release(true);
    }
  }

  getStats(): QueueStats {
    return {
      total: this.totalTasks,
      completed: this.completedTasks,
      pending: this.queue.length,
      running: this.runningTasks,
      hasFailedTasks: this.hasFailedTasks,
    };
  }

  resetCounters(): void {
    this.totalTasks = 0;
    this.completedTasks = 0;
    this.hasFailedTasks = false;
  }

  private async run<Result>(task: () => Promise<Result>): Promise<Result> {
    this.runningTasks += 1;
    try {
      return await task();
    } finally {
      this.completedTasks += 1;
      this.runningTasks -= 1;
      this.runNext();
    }
  }

  private runNext(): void {
    if (this.hasFailedTasks) this.clearQueue();
    else if (this.runningTasks < this.maxConcurrency) this.queue.shift()?.(false);
  }
}

/** Tries again after 2, 4 and 8 seconds (times `pace`). When no retry is left, sets `hasFailedTasks`. */
export async function retryOperation(
  queue: TaskQueue,
  retries: number,
  attempt: () => Promise<boolean>,
  pace = 1,
): Promise<boolean> {
  for (let retry = 1; ; retry++) {
    if (await attempt()) return true;
    if (retry > retries) break;
    const delay = 1_000 * 2 ** retry * pace;
    if (delay > 0) await new Promise((resolve) => setTimeout(resolve, delay));
  }
  queue.hasFailedTasks = true;
  return false;
}
