// Files that are held over the text are meant for the app, which hears of them from the page's own window.

import type { Feature } from "../feature";

export function drags(): Feature {
  return {
    attach: (view) =>
      view.document.addEventListener("dragover", ({ dataTransfer }) => {
        window.dispatchEvent(new DragEvent("dragover", { dataTransfer }));
      }),
  };
}
