/** On a phone's keyboard Enter adds a line. */
export const sendOnEnter = (_send: () => void): object => ({});
