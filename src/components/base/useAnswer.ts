import { type DependencyList, useEffect, useState } from "react";

/**
 * The answer to a question that is asked anew whenever one of `reasons` changes. The last answer stays until the next
 * one is there, and one that a newer question has overtaken is dropped. Undefined before the first.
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
    // biome-ignore lint/correctness/useExhaustiveDependencies: the caller names them
    reasons,
  );
  return answer;
}
