// Passes files that are dragged over the text on to the app, which listens on the page's window.

import type { Feature } from "../feature";

export function drags(): Feature {
  return {
    attach: (view) =>
      view.document.addEventListener("dragover", ({ dataTransfer }) => {
        window.dispatchEvent(new DragEvent("dragover", { dataTransfer }));
      }),
  };
}
