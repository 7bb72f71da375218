declare module "pdfjs-dist/legacy/image_decoders/pdf.image_decoders.mjs" {
  export class Jbig2Image {
    width: number;
    height: number;
    /** One byte a dot: 0 is black. */
    parse(bytes: Uint8Array): Uint8ClampedArray;
  }
}
