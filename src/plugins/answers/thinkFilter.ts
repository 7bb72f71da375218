// Takes out of a streamed answer what a model says to itself between <think> and </think>, wherever the pieces are cut.

export class ThinkFilter {
  #isInside = false;
  /** The thinking is over: a later tag belongs to the answer. */
  #isOver = false;
  /** May be the start of a tag. */
  #held = "";

  /** What can be shown of the answer now. */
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

  /** What was held back, now that nothing follows. */
  end(): string {
    return this.#isInside ? "" : this.#held;
  }
}

function startOfCutTag(text: string, tag: string): number {
  const at = text.lastIndexOf("<");
  return at >= 0 && tag.startsWith(text.slice(at)) ? at : text.length;
}
