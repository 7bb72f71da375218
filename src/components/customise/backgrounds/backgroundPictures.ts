// The built-in background images, in the order in which they are numbered.
import picture1 from "../../../../assets/backgrounds/1.jpg";
import picture2 from "../../../../assets/backgrounds/2.jpg";
import picture3 from "../../../../assets/backgrounds/3.jpg";
import picture4 from "../../../../assets/backgrounds/4.jpg";
import picture5 from "../../../../assets/backgrounds/5.jpg";
import picture6 from "../../../../assets/backgrounds/6.jpg";
import picture7 from "../../../../assets/backgrounds/7.jpg";
import picture8 from "../../../../assets/backgrounds/8.jpg";
import picture9 from "../../../../assets/backgrounds/9.jpg";
import picture10 from "../../../../assets/backgrounds/10.jpg";
import picture11 from "../../../../assets/backgrounds/11.jpg";
import picture12 from "../../../../assets/backgrounds/12.jpg";
import picture13 from "../../../../assets/backgrounds/13.jpg";
import picture14 from "../../../../assets/backgrounds/14.jpg";
import picture15 from "../../../../assets/backgrounds/15.jpg";
import picture16 from "../../../../assets/backgrounds/16.jpg";
import picture17 from "../../../../assets/backgrounds/17.jpg";
/**
 * Collects the built-in pictures in one array, where the index is one less than the number in the
 * file name: index 0 holds `1.jpg` and index 16 holds `17.jpg`. Inserting or moving an entry
 * shifts the numbers of those after it, so a new picture belongs at the end. It needs its own
 * import, as the bundler only includes assets with fixed paths.
 */
export const backgroundPictures = [
  picture1,
  picture2,
  picture3,
  picture4,
  picture5,
  picture6,
  picture7,
  picture8,
  picture9,
  picture10,
  picture11,
  picture12,
  picture13,
  picture14,
  picture15,
  picture16,
  picture17,
];
