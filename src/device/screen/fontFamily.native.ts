/** A font's name as styles take it; without a name the phone's own font. */
export const fontFamily = (name: string): string => name || "System";
