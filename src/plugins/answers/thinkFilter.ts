// Removes a model's reasoning (<think>...</think>) from a streamed answer, even when a tag is split between two pieces.

export class ThinkFilter {
  #isInside = false;
  /** The thinking is over: a later tag belongs to the answer. */
  #isOver = false;
  /** May be the start of a tag. */
  #held = "";

  /** Returns the text that can be shown now. */
  take(piece: string): string {
    let rest = this.#held + piece;
    this.#held = "";
    if (this.#isOver) return rest;
    let shown = "";
    for (;;) {
      const tag = this.#isInside ? "</think>" : "<think>";
      const at = rest.indexOf(tag);
      const end = at < 0 ? startOfCutTag(rest, tag) : at;
      if (!this.#isInside) shown += rest.slice(0, end);
      if (at < 0) {
        this.#held = rest.slice(end);
        return shown;
      }
      rest = rest.slice(at + tag.length);
      if (this.#isInside) rest = rest.trimStart();
      this.#isOver = this.#isInside;
      this.#isInside = !this.#isInside;
    }
  }

  /** Returns the rest when the stream has ended. */
  end(): string {
    return this.#isInside ? "" : this.#held;
  }
}

function startOfCutTag(text: string, tag: string): number {
  const at = text.lastIndexOf("<");
  return at >= 0 && tag.startsWith(text.slice(at)) ? at : text.length;
}
