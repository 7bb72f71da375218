// The PDF page renderer, in a frame that stands nowhere in the app.

import { pdfRenderer } from "./pdfRenderer";

export const pdfPages = pdfRenderer(async (uri, script, patience) => {
  const { origin } = new URL(uri);
  const frame = Object.assign(document.createElement("iframe"), { src: uri, hidden: true });
  frame.setAttribute("sandbox", "allow-scripts allow-same-origin");
  const stop = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    return await new Promise((resolve, reject) => {
      const hear = (event: MessageEvent) => {
        if (event.source !== frame.contentWindow || event.origin !== origin || !event.data?.veldoMessage)
          return;
        resolve(event.data.veldoMessage);
      };
      window.addEventListener("message", hear, { signal: stop.signal });
      frame.onload = () => frame.contentWindow?.postMessage({ veldoScript: script }, origin);
      timer = setTimeout(() => reject(new Error("The PDF file takes too long")), patience);
      document.body.append(frame);
    });
  } finally {
    clearTimeout(timer);
    stop.abort();
    frame.remove();
  }
});
