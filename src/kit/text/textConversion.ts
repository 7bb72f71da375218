// Texts made fit for another place: a script, a line of plain text.

const escapes: readonly (readonly [RegExp, string])[] = [
  [/\\/g, "\\\\"],
  [/"/g, '\\"'],
  [/'/g, "\\'"],
  [/\n/g, "\\n"],
  [/\r/g, "\\r"],
  [/\t/g, "\\t"],
  [/\f/g, "\\f"],
];

/** For a quoted string in a script that a web view runs. */
export function escapeString(text: string | null | undefined): string {
  return escapes.reduce(
    (escaped, [character, written]) => escaped.replace(character, () => written),
    text ?? "",
  );
}

const eastAsian = /[\u3000-\u9fff\uf900-\uffef]/;

/** One line, whose words are as far apart as words are: what is left of a text's layout is taken out. */
export function formatTextAsPlainText(text: string | null | undefined): string {
  return (text ?? "")
    .replace(/[\u00ad\u200b]/g, "")
    .trim()
    .replace(/\s+/g, (blank, at: number, whole: string) => {
      // Lines of Chinese and Japanese follow each other without a blank.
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
  // Looking for tags behind the last ">" would take forever in a text full of "<".
  const end = text.lastIndexOf(">") + 1;
  const bare = text.slice(0, end).replace(/<[^>]+>/g, "") + text.slice(end);
  return entities.reduce((plain, [entity, character]) => plain.replace(entity, character), bare);
}
