// Fonts that the user has chosen, made available in every content frame under the
// names that the app's style sheet uses.

const weights: [string, number][] = [
  ["extralight", 200],
  ["light", 300],
  ["normal", 400],
  ["regular", 400],
  ["medium", 500],
  ["bold", 700],
  ["heavy", 900],
];

export class Fonts {
  readonly #faces = new Map<string, { url: string; rule: string }>();

  /** Loads a font file here, since the frames have no access to the server. */
  async load(family: string, address: string): Promise<void> {
    if (this.#faces.has(family)) return;
    const response = await fetch(address);
    if (!response.ok) throw new Error(`The font ${family} can't be read`);
    const url = URL.createObjectURL(await response.blob());
    const name = family.replace(/["\\]/g, "\\$&");
    // The sheet requests the weight that the font's name implies. With another
    // weight, the browser would synthesise bold.
    const weight = weights.find(([word]) => family.toLowerCase().includes(word))?.[1] ?? 400;
    this.#faces.set(family, {
      url,
      rule: `@font-face{font-family:"${name}";font-weight:${weight};src:url("${url}")}`,
    });
  }

  addTo(doc: Document): void {
    let style = doc.head.querySelector<HTMLStyleElement>("style[data-font]");
    if (!style) {
      style = doc.createElement("style");
      style.dataset.font = "";
      doc.head.prepend(style);
    }
    const rules = [...this.#faces.values()].map((face) => face.rule).join("");
    if (style.textContent !== rules) style.textContent = rules;
  }

  close(): void {
    for (const face of this.#faces.values()) URL.revokeObjectURL(face.url);
  }
}
