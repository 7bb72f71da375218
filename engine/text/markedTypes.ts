/** What the publisher has marked an element as, such as "footnote", "noteref" or "doc-pagebreak". */
export function markedTypes(element: Element): string {
  return `${element.getAttribute("epub:type") ?? ""} ${element.getAttribute("role") ?? ""}`;
}
