// What works on the shown text, in the order in which it draws: a later one sees what earlier ones made.

import type { Feature } from "./feature";
import { keys } from "./features/keys";
import { scrolling } from "./features/scrolling";
import { taps } from "./features/taps";
import type { Reader } from "./reader";

export const makeFeatures: ((reader: Reader) => Feature)[] = [keys, scrolling, taps];
