// Positions the selection menu above the selected text, or below it if there is no room, always inside the window.

import type { ReaderMode, SelectionPosition } from "@engine/protocol";

export const menuWidth = 330;

export interface Surroundings {
  window: { width: number; height: number };
  mode: ReaderMode;
  isPaginated: boolean;
  /** The page margin that the user chose. */
  margin: number;
}

export interface MenuPlace {
  left: number;
  top: number;
  /** The menu is above the selection and grows upwards. */
  isAbove: boolean;
}

export function menuPlace(
  position: SelectionPosition,
  { window, mode, isPaginated, margin }: Surroundings,
): MenuPlace {
  const pageHeight = position.sectionHeight || window.height;
  const rightmost = window.width - menuWidth;
  // The selection continues on the previous or the next page.
  if (position.width > position.screenWidth / (mode === "double" ? 2 : 1)) {
    const startsBefore = position.left < 0;
    return {
      left: rightmost / 2,
      top: startsBefore ? position.top + 30 : pageHeight - 80,
      isAbove: !startsBefore,
    };
  }

  const isRightPage = isPaginated && mode === "double" && position.chapterDocIndex % 2 === 1;
  const isZoomed = position.scale > 1;
  const scale = isZoomed ? position.scale : 1;
  const top = (position.top + margin - (isZoomed ? position.offsetTop : 0)) * scale;
  const left =
    (position.left + margin + (isRightPage ? window.width / 2 : 0) - (isZoomed ? position.offsetLeft : 0)) *
    scale;

  const isAbove = top >= 100;
  const below = top + position.height * scale + 25 + (isPaginated && mode === "scroll" ? 20 : 0);
  const centred = left + (isPaginated ? 0 : 20) + (position.width * scale - menuWidth) / 2;
  const wanted = isAbove ? top - 60 : below;
  const lowest = pageHeight + margin - 120;
  return {
    left: Math.max(0, Math.min(centred, rightmost)),
    top: Math.max(20, Math.min(wanted, lowest)),
    isAbove,
  };
}
