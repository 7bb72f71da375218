// What the drawing of the font previews shares with the app.

export { ChineseFonts, featuredFamilies } from "../../src/kit/config/fonts/featuredFonts";
