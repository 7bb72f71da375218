// A named field becomes a property of its form, and a named picture or form one of its document, in place of the
// browser's own: with <input name="nextSibling"> no walk through the tree ends. Such names are taken away.

const named = "form, input, button, select, textarea, fieldset, output, object, img, embed, iframe";

/** Asks nothing of the document or of a form itself, whose properties may be taken already. */
export function unshadow(doc: Document): void {
  const { getAttribute, removeAttribute, closest } = Element.prototype;
  const isTaken = (name: string | null) =>
    name !== null && (name in HTMLFormElement.prototype || name in Document.prototype || name === "location");
  for (const element of Document.prototype.querySelectorAll.call(doc, named)) {
    if (isTaken(getAttribute.call(element, "name"))) removeAttribute.call(element, "name");
    if (!isTaken(getAttribute.call(element, "id"))) continue;
    // Links lead to pictures called "title": by itself, a picture's identifier takes nothing.
    const isHarmless =
      element instanceof HTMLImageElement && !element.hasAttribute("name") && !closest.call(element, "form");
    if (!isHarmless) removeAttribute.call(element, "id");
  }
}
