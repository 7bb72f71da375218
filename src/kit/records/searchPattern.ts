// Searches ignore the case, and whether an accented letter is stored as one sign or, as in file names from a Mac, as a
// letter and its accent.

export function containsText(text: string, wanted: string): boolean {
  return text.normalize().toLowerCase().includes(wanted.normalize().toLowerCase());
}

/** A condition that one of the columns contains the keyword, and the values for its parameters. */
export function containsKeyword(
  columns: readonly string[],
  keyword: string,
): { sql: string; values: string[] } {
  const patterns = [...new Set([keyword.normalize("NFC"), keyword.normalize("NFD")])].map(searchPattern);
  const tests = columns.flatMap((column) => patterns.map(() => `${column} GLOB ?`));
  return { sql: `(${tests.join(" OR ")})`, values: columns.flatMap(() => patterns) };
}

/**
 * Returns the GLOB pattern for a case-insensitive search. SQLite's LIKE ignores the case of ASCII letters only. As in
 * LIKE, "%" in the keyword matches any text and "_" any single character.
 */
function searchPattern(keyword: string): string {
  const signs = Array.from(keyword, (sign) => {
    if (sign === "%") return "*";
    if (sign === "_") return "?";
    const forms = new Set([sign, sign.toLowerCase(), sign.toUpperCase()]);
    const single = [...forms].filter((form) => [...form].length === 1);
    return single.length > 1 || "*?[".includes(sign) ? `[${single.join("")}]` : sign;
  });
  return `*${signs.join("")}*`;
}
