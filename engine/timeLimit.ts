import { BookError } from "./host";
import { engineErrorTexts } from "./protocol";

const limit = 60_000;

/** A file that never ends, or keeps a parser busy for ever, must not hold up the app. */
export async function inTime<T>(work: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const expiry = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new BookError(engineErrorTexts.timeout)), limit);
  });
  try {
    return await Promise.race([work, expiry]);
  } finally {
    clearTimeout(timer);
  }
}
