/**
 * Types the one function that the fonts need from this package.
 */
declare module "wawoff2" {
  export function decompress(font: Uint8Array): Promise<Uint8Array>;
}
