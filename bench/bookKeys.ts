/** The keys of the books in the large library. */
export const bookKeys = Array.from({ length: 10_000 }, (_, at) => String(1_600_000_000_000 + at * 977));
