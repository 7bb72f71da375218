/** Without a keyboard, a control is worked by touch and by the system's screen reader. */
export const keys = (_actions: Readonly<Record<string, () => void>>): object => ({});
export const linkKeys: object = {};
export const tickKeys: object = {};
