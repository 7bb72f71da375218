// Documents that lack something when they are first shown, such as the text of a scanned page: it is asked for when the
// reader comes to them, and shown when it is there.

import type { Feature } from "../feature";
import type { Reader } from "../reader";

export function completion(reader: Reader): Feature {
  let latest = -1;
  const completeFrom = async (index: number) => {
    await reader.complete(index);
    // The next one is ready by the time that the reader gets there; its faults are told then.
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
