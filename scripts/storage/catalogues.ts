// What the scripts of this folder share with the app.

export { defaultDataFolder } from "../../host/defaultDataFolder";
export { featuredBackgrounds } from "../../src/kit/config/featuredBackgrounds";
export { ChineseFonts, featuredFamilies } from "../../src/kit/config/fonts/featuredFonts";
