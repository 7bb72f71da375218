// Ornaments: pictures that a style sheet puts into the text, such as those before paragraphs or between scenes. They take
// room there, but belong to no element that tells its size or when it is loaded.

const values =
  /(?:^|[{;\s])(?:content|list-style(?:-image)?|shape-outside|--[\w-]+)\s*:((?:url\([^)]*\)|"[^"]*"|'[^']*'|[^;{}"'])*)/gi;

/** The addresses of the ornaments in a style sheet or attribute. */
export function ornamentsIn(css: string): string[] {
  if (!css.includes("url(")) return [];
  return [...css.matchAll(values)].flatMap(([, value = ""]) =>
    [...value.matchAll(/url\(\s*["']?([^"')]+)/gi)].map(([, address = ""]) => address),
  );
}

/** Whether an element is an ornament, or begins or ends with one. */
export function hasOrnament(element: Element, places = ["", "::before", "::after"]): boolean {
  return places.some((place) => getComputedStyle(element, place).content.includes("url("));
}
