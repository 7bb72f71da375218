// All features, in the order in which they change the text: each one sees the changes of those before it.

import type { Feature } from "./feature";
import { bionic } from "./features/bionic";
import { code } from "./features/code";
import { completion } from "./features/completion";
import { drags } from "./features/drags";
import { focus } from "./features/focus";
import { hyphens } from "./features/hyphens";
import { indent } from "./features/indent";
import { keys } from "./features/keys";
import { links } from "./features/links";
import { nearbyTexts } from "./features/nearbyTexts";
import { notes } from "./features/notes";
import { paintedPages } from "./features/paintedPages";
import { pictures } from "./features/pictures";
import { scrolling } from "./features/scrolling";
import { search } from "./features/search";
import { selection } from "./features/selection";
import { speech } from "./features/speech";
import { speedReading } from "./features/speedReading";
import { swipes } from "./features/swipes";
import { taps } from "./features/taps";
import { textRules } from "./features/textRules";
import { translation } from "./features/translation";
import { wheel } from "./features/wheel";
import { wordDefinitions } from "./features/wordDefinitions";
import { zooming } from "./features/zooming";
import type { Reader } from "./reader";

/**
 * The entries are functions because a feature belongs to one reader: `code` keeps its loaded
 * tokens in local variables, for example, and `focus` its current step, so each call starts with
 * fresh state. A feature whose option is off can stay in the list, since it returns an empty
 * object and all members of `Feature` are optional. The order can matter for listeners too:
 * `links` stops a click on a link that it handles, so click listeners added later to the same
 * document don't receive it.
 */
export const makeFeatures: ((reader: Reader) => Feature)[] = [
  completion,
  paintedPages,
  indent,
  textRules,
  code,
  translation,
  wordDefinitions,
  bionic,
  hyphens,
  speech,
  nearbyTexts,
  focus,
  speedReading,
  links,
  notes,
  pictures,
  search,
  selection,
  keys,
  drags,
  scrolling,
  zooming,
  swipes,
  wheel,
  taps,
];
