// Prevents DOM clobbering. A named field becomes a property of its form, and a named picture or form
// becomes one of the document, hiding the built-in one: with <input name="nextSibling">, walking the tree
// would never end. Such names are removed.

const named = "form, input, button, select, textarea, fieldset, output, object, img, embed, iframe";

/** Must not use any property of the document or of a form, since these may be hidden already. */
export function unshadow(doc: Document): void {
  const { getAttribute, removeAttribute, closest } = Element.prototype;
  const isTaken = (name: string | null) =>
    name !== null && (name in HTMLFormElement.prototype || name in Document.prototype || name === "location");
  for (const element of Document.prototype.querySelectorAll.call(doc, named)) {
    if (isTaken(getAttribute.call(element, "name"))) removeAttribute.call(element, "name");
    if (!isTaken(getAttribute.call(element, "id"))) continue;
    // Links refer to pictures with IDs such as "title". An ID alone does not hide anything.
    const isHarmless =
      element instanceof HTMLImageElement && !element.hasAttribute("name") && !closest.call(element, "form");
    if (!isHarmless) removeAttribute.call(element, "id");
  }
}
