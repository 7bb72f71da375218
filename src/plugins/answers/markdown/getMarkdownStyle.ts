// The colours of an answer in markdown.

export function getMarkdownStyle(isDark: boolean, text: string) {
  // On a dark page only the plain text takes the given colour; headings, markers and code have
  // fixed ones.
  if (isDark) {
    return {
      text,
      headings: ["#F9FAFB", "#F9FAFB", "#E5E7EB", "#E5E7EB", "#D1D5DB", "#9CA3AF"],
      quote: { color: "#D1D5DB", borderColor: "#4B5563", backgroundColor: "rgba(255,255,255,0.05)" },
      marker: "#9CA3AF",
      codeBlock: { color: "#F3F4F6", backgroundColor: "#111827", borderColor: "#374151" },
      link: "#60A5FA",
      code: { color: "#F9A8D4", backgroundColor: "rgba(255,255,255,0.1)" },
      rule: "#374151",
      table: { head: "rgba(255,255,255,0.08)", headText: "#F9FAFB", evenRow: "rgba(255,255,255,0.03)" },
      formula: "rgba(255,255,255,0.05)",
      struck: "#6B7280",
    };
  }
  // Shades of whatever page they lie on.
  const shade = "rgba(0,0,0,0.05)";
  // Borders and rules need more contrast than the filled areas, so 0.18 stands against the 0.05 of
  // shade.
  const line = "rgba(0,0,0,0.18)";
  // Here nearly everything takes the page's own text colour, and the link alone has a hue of its
  // own.
  return {
    text,
    headings: [text, text, text, text, text, text],
    quote: { color: text, borderColor: line, backgroundColor: shade },
    marker: text,
    codeBlock: { color: text, backgroundColor: shade, borderColor: line },
    link: "#1D4ED8",
    code: { color: text, backgroundColor: shade },
    rule: line,
    table: { head: shade, headText: text, evenRow: "rgba(0,0,0,0.02)" },
    formula: shade,
    struck: text,
  };
}

/**
 * Derived from what the function returns, so a colour that the views use has to be in both
 * branches.
 */
export type MarkdownStyle = ReturnType<typeof getMarkdownStyle>;
