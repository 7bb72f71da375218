/** A touch screen has none. */
export const wheel = (_act: (distance: number, isNew: boolean) => void): object => ({});
