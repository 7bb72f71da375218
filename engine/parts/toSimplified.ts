/*
 * Makes a function that turns traditional Chinese text into simplified.
 */
import { Converter } from "opencc-js/t2cn";

export const convert = Converter({ from: "t", to: "cn" });
