// What a picture on the screen is measured by.

export interface Size {
  width: number;
  height: number;
}

/** Holds the width and height of a picture that is not loaded yet. */
export const sizeMark = "data-pavrik-size";

/** Showing a picture takes 4 bytes for each pixel, however small its file is. */
const mostPixels = 100_000_000;

export const isTooLargeToShow = ({ width, height }: Size): boolean => width * height > mostPixels;
