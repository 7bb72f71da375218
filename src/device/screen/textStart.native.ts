/** A phone lets texts begin at the interface's own side by itself. */
export const textStart: object = {};

/** A phone knows no end of a line. */
export const textEnd: object = {};
