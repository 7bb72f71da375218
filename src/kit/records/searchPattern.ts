/**
 * Returns the GLOB pattern for a case-insensitive search. SQLite's LIKE ignores the case of ASCII letters only. As in
 * LIKE, "%" in the keyword matches any text and "_" any single character.
 */
export function searchPattern(keyword: string): string {
  const signs = Array.from(keyword, (sign) => {
    if (sign === "%") return "*";
    if (sign === "_") return "?";
    const forms = new Set([sign, sign.toLowerCase(), sign.toUpperCase()]);
    const single = [...forms].filter((form) => [...form].length === 1);
    return single.length > 1 || "*?[".includes(sign) ? `[${single.join("")}]` : sign;
  });
  return `*${signs.join("")}*`;
}
