const longest = 120_000;

/** Rejects if a measurement takes too long. */
export function inTime(answer) {
  let timer;
  const late = new Promise((_, reject) => {
    timer = setTimeout(() => reject(new Error(`No answer within ${longest / 1000} s`)), longest);
  });
  return Promise.race([answer, late]).finally(() => clearTimeout(timer));
}

/** Measures one book after the other. If one fails, it is named, and the rest is still measured. */
export async function forEachBook(books, measure) {
  for (const book of books) {
    await measure(book).catch((error) => {
      console.error(`\n${book.name} could not be measured: ${error.message}`);
      process.exitCode = 1;
    });
  }
}
