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

/** Takes line breaks and pairs of blanks out: what is left of a text's layout. */
export function formatTextAsPlainText(text: string | null | undefined): string {
  return (text ?? "").replace(/\s\s/g, "").replace(/[\r\n\t\f]/g, "");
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
