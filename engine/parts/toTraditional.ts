/*
 * Makes a function that turns simplified Chinese text into traditional.
 */
import { Converter } from "opencc-js/cn2t";

export const convert = Converter({ from: "cn", to: "t" });
