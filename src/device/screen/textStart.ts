/**
 * Lets a text begin where the lines of the interface begin, also when it is in another language. A browser would go by
 * the text's own language; a phone does it by itself.
 */
export const textStart: object = { textAlign: "start" };

/** For a choice at the end of its row, which may need two lines. */
export const textEnd: object = { textAlign: "end" };
