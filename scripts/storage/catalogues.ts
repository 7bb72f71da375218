// The parts of the app's font catalogue that `drawFontPreviews.mjs` needs.

export { ChineseFonts, featuredFamilies } from "../../src/kit/config/fonts/featuredFonts";
