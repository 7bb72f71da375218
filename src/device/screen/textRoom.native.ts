/** A phone leaves the marks above the letters by itself. */
export const textRoom = (_lines?: number): object | undefined => undefined;
