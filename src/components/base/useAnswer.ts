import { type DependencyList, useEffect, useState } from "react";

/**
 * Runs an async query, and runs it again whenever one of `reasons` (its dependencies) changes. Returns the latest
 * result, or undefined before the first one. Results that arrive after a newer query has started are dropped.
 */
export function useAnswer<Answer>(ask: () => Promise<Answer>, reasons: DependencyList): Answer | undefined {
  const [answer, setAnswer] = useState<Answer>();
  useEffect(
    () => {
      let isWanted = true;
      ask().then((found) => isWanted && setAnswer(() => found), console.error);
      return () => {
        isWanted = false;
      };
    },
    // biome-ignore lint/correctness/useExhaustiveDependencies: the caller passes the dependencies
    reasons,
  );
  return answer;
}
