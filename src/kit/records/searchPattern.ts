/**
 * The GLOB pattern of what contains a keyword, in capital or small letters; SQLite's LIKE takes only the English ones
 * for the same. "%" stands for any text and "_" for any character, as there.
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
