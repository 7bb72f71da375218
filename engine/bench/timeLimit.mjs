const longest = 120_000;

/** Ends every wait of a measurement: what has no answer by then has failed. */
export function inTime(answer) {
  let timer;
  const late = new Promise((_, reject) => {
    timer = setTimeout(() => reject(new Error(`No answer within ${longest / 1000} s`)), longest);
  });
  return Promise.race([answer, late]).finally(() => clearTimeout(timer));
}

/** Measures one book after the other. One that fails is named, and the others go on. */
export async function forEachBook(books, measure) {
  for (const book of books) {
    await measure(book).catch((error) => {
      console.error(`\n${book.name} could not be measured: ${error.message}`);
      process.exitCode = 1;
    });
  }
}
