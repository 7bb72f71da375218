// Some documents are incomplete when they are first displayed, such as scanned pages whose text must be recognised.
// What is missing is requested when the user reaches the page, and inserted when it arrives.

import type { Feature } from "../feature";
import type { Reader } from "../reader";

export function completion(reader: Reader): Feature {
  let latest = -1;
  const completeFrom = async (index: number) => {
    await reader.complete(index);
    // The next page is loaded ahead. Its errors are reported when the user gets there.
    if (index === latest) await reader.complete(index + 1).catch(() => undefined);
  };
  return {
    moved: ({ text: { index } }) => {
      if (index === latest) return;
      latest = index;
      completeFrom(index).catch((error) => reader.tellOnce(error));
    },
    close: () => {
      latest = -1;
    },
  };
}
