// The HTML parser searches all open elements at each tag, so markup with thousands of unclosed tags would take minutes.
// The XML parser rejects such markup by itself.

/** Ten times the depth that the parser itself allows in its tree. */
const deepest = 5000;
const tags = /<(\/?)([a-z][^\s<>/]*)[^<>]*>?/gi;
/** Void elements, and those that are closed by the next one of their kind. */
const unnested =
  /^(area|base|br|col|embed|hr|img|input|link|meta|param|source|track|wbr|p|li|d[td]|t[rdh]|option|a)$/i;

/** Removes tags that are nested too deeply, but none of the text. */
export function limitNesting(markup: string): string {
  const open: string[] = [];
  const counts = new Map<string, number>();
  let isTooDeep = false;
  /** Updates the depth. Returns whether the tag is kept. */
  const follow = (isEnd: boolean, name: string): boolean => {
    if (unnested.test(name)) return true;
    const count = counts.get(name) ?? 0;
    if (!isEnd) {
      counts.set(name, count + 1);
      return open.push(name) <= deepest;
    }
    if (!count) return true;
    for (let last = open.pop(); last !== undefined; last = open.pop()) {
      counts.set(last, (counts.get(last) ?? 1) - 1);
      if (last === name) break;
    }
    return open.length < deepest;
  };
  for (const [, end, name = ""] of markup.matchAll(tags)) isTooDeep ||= !follow(end === "/", name);
  if (!isTooDeep) return markup;
  open.length = 0;
  counts.clear();
  return markup.replace(tags, (tag, end, name) => (follow(end === "/", name) ? tag : ""));
}
