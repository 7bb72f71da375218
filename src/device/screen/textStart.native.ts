/** A phone lets texts begin at the interface's own side by itself. */
export const textStart: object = {};
