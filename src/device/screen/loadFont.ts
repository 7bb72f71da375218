/** Makes a font file usable as a family; fails when it is no font. Expo's loader fails here for a name with quotes. */
export async function loadFont(family: string, address: string): Promise<void> {
  document.fonts.add(await new FontFace(family, `url(${JSON.stringify(address)})`).load());
}
