// The user's background image for the pages.

import { BackgroundPicture } from "@/components/customise/backgrounds/BackgroundPicture";
import { pictureOf } from "@/components/customise/backgrounds/backgrounds";
import { useReaderStore } from "@/stores/readerStore";

/**
 * Draws the picture that the reader store names, or nothing when no name is set or pictureOf finds
 * none for it.
 */
export function PageBackgroundImage() {
  const name = useReaderStore((state) => state.backgroundImage);
  return name && pictureOf(name) ? <BackgroundPicture name={name} /> : null;
}
