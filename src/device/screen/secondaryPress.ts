// What a mouse does with its other button, and a keyboard with its menu key, as properties for a view. On a touch screen
// the same is a long press.

import type { SyntheticEvent } from "react";

export function secondaryPress(act: () => void): object {
  return {
    onContextMenu(event: SyntheticEvent) {
      event.preventDefault();
      act();
    },
  };
}
