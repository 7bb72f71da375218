// The colours of the built-in background images.

/** Text and background colours that match the built-in background images, in the same order. */
export const pictureColors = [
  ["rgba(51, 51, 51, 1)", "rgba(223, 227, 230, 1)"],
  ["rgba(52, 73, 94, 1)", "rgba(197, 227, 229, 1)"],
  ["rgba(0,0,0,1)", "rgba(194, 195, 197, 1)"],
  ["rgba(68, 68, 68, 1)", "rgba(249, 249, 249, 1)"],
  ["rgba(68, 68, 68, 1)", "rgba(238, 235, 228, 1)"],
  ["rgba(74, 74, 74, 1)", "rgba(222, 222, 222, 1)"],
  ["rgba(105, 78, 56, 1)", "rgba(210, 204, 190, 1)"],
  ["rgba(0, 0, 0, 1)", "rgba(244, 244, 244, 1)"],
  ["rgba(68, 68, 68, 1)", "rgba(248, 248, 246, 1)"],
  ["rgba(74, 74, 74, 1)", "rgba(245, 240, 237, 1)"],
  ["rgba(105, 78, 56, 1)", "rgba(223, 206, 162, 1)"],
  ["rgba(105, 78, 56, 1)", "rgba(218, 207, 175, 1)"],
  ["rgba(93, 64, 55, 1)", "rgba(215, 203, 179, 1)"],
  ["rgba(44, 44, 44, 1)", "rgba(217, 211, 194, 1)"],
  ["rgba(120, 81, 45, 1)", "rgba(231, 213, 189, 1)"],
  ["rgba(110, 75, 50, 1)", "rgba(232, 204, 157, 1)"],
  ["rgba(33, 33, 33, 1)", "rgba(197, 190, 180, 1)"],
] as const;

/** The name under which the settings store a built-in image. */
export const pictureName = (index: number): string => `${index + 1}.jpg`;
