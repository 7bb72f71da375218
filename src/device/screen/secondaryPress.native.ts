/** A touch screen has the long press instead. */
export const secondaryPress = (_act: () => void): object => ({});
