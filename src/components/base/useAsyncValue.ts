import { type DependencyList, useEffect, useState } from "react";

/**
 * Loads a value, and loads it again whenever one of the dependencies changes. Returns the latest value, or undefined
 * before the first one. Values that arrive after a newer load has started are dropped.
 */
export function useAsyncValue<Result>(
  load: () => Promise<Result>,
  dependencies: DependencyList,
): Result | undefined {
  const [result, setResult] = useState<Result>();
  useEffect(
    () => {
      let isWanted = true;
      load().then((found) => isWanted && setResult(() => found), console.error);
      return () => {
        isWanted = false;
      };
    },
    // biome-ignore lint/correctness/useExhaustiveDependencies: the caller passes the dependencies
    dependencies,
  );
  return result;
}
