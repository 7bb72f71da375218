import { BookError } from "./host";
import { engineErrorTexts } from "./protocol";

const limit = 60_000;

/** Limits the time for parsing, so that no file can block the app for ever. */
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
