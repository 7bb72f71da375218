// Converts texts: escaping for scripts, whitespace cleanup, HTML to plain text.

const escapes: readonly (readonly [RegExp, string])[] = [
  [/\\/g, "\\\\"],
  [/"/g, '\\"'],
  [/'/g, "\\'"],
  [/\n/g, "\\n"],
  [/\r/g, "\\r"],
  [/\t/g, "\\t"],
  [/\f/g, "\\f"],
];

/** Escapes a text for a string literal in a script that runs in a web view. */
export function escapeString(text: string | null | undefined): string {
  return escapes.reduce(
    (escaped, [character, written]) => escaped.replace(character, () => written),
    text ?? "",
  );
}

const eastAsian = /[\u3000-\u9fff\uf900-\uffef]/;

/** Joins a text's lines into one, and reduces runs of whitespace to single spaces. */
export function formatTextAsPlainText(text: string | null | undefined): string {
  return (text ?? "")
    .replace(/[\u00ad\u200b]/g, "")
    .trim()
    .replace(/\s+/g, (blank, at: number, whole: string) => {
      // In Chinese and Japanese, lines are joined without a space.
      const isLineEnd = /[\r\n]/.test(blank) && eastAsian.test(whole[at - 1] ?? "");
      return isLineEnd ? "" : " ";
    });
}

const entities: readonly (readonly [RegExp, string])[] = [
  [/&nbsp;/g, " "],
  [/&amp;/g, "&"],
  [/&lt;/g, "<"],
  [/&gt;/g, ">"],
  [/&quot;/g, '"'],
  [/&apos;|&#39;/g, "'"],
];

export function htmlToPlainText(html: string | null | undefined): string {
  const text = html ?? "";
  // Limits the search for tags to the text before the last ">": without this, the regular expression takes quadratic
  // time on a text full of "<".
  const end = text.lastIndexOf(">") + 1;
  const bare = text.slice(0, end).replace(/<[^>]+>/g, "") + text.slice(end);
  return entities.reduce((plain, [entity, character]) => plain.replace(entity, character), bare);
}
