/** A font's name as styles take it; without a name the device's own font. A browser needs quotes round most names. */
export const fontFamily = (name: string): string => (name ? JSON.stringify(name) : "System");
