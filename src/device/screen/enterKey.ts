// On a computer Enter sends what was written in a field of several lines, and Shift with Enter adds a line.

import type { KeyboardEvent } from "react";

/** As properties for the text field. */
export function sendOnEnter(send: () => void): object {
  return {
    onKeyPress(event: KeyboardEvent) {
      // Enter also chooses among the words that an input method offers.
      if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
      event.preventDefault();
      send();
    },
  };
}
