// The HTML parser looks through all open elements at each tag, so a text of nothing but opening tags would keep it busy
// for minutes. The XML parser gives such a text up by itself.

/** Ten times as deep as the parser's own tree ever gets. */
const deepest = 5000;
const tags = /<(\/?)([a-z][^\s<>/]*)[^<>]*>?/gi;
/** Elements that hold nothing, or that the next of their kind ends. */
const unnested =
  /^(area|base|br|col|embed|hr|img|input|link|meta|param|source|track|wbr|p|li|d[td]|t[rdh]|option|a)$/i;

/** The markup without the tags that lie too deep. All of its text stays. */
export function limitNesting(markup: string): string {
  const open: string[] = [];
  const counts = new Map<string, number>();
  let isTooDeep = false;
  /** Whether the tag can stay. */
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
