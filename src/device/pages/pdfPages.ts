// The PDF page renderer: how many pages a file has, and one of them as a picture. The file is read in a page of the
// local server that nobody sees, never in the app's own, and only as far as it is needed.

import type { PdfViewCommand, PdfViewMessage } from "@engine/protocol";
import { type Lent, lendFile } from "../network/localServer";
import { cacheDirectory, files } from "../storage/files";

const PATIENCE = 60_000;

export const viewerPage = ({ server }: Lent) => `${server}/pdfview.html`;
export const commandScript = (command: PdfViewCommand) => `pdfView(${JSON.stringify(command)})`;

export const pdfPages = {
  async count(path: string, password = ""): Promise<number> {
    const answer = await ask(path, (url) => ({ name: "count", url, password }));
    return answer.event === "loaded" ? answer.pageCount : 0;
  },

  /** Answers the address of a JPEG file in the cache, which is the caller's to remove. At scale 1 a point is a dot. */
  async render(path: string, index: number, scale = 1, password = ""): Promise<string> {
    const answer = await ask(path, (url) => ({ name: "render", url, password, index, scale }));
    if (answer.event !== "picture" || !answer.url.startsWith("data:image/"))
      throw new Error("No picture came");
    const picture = files.join(cacheDirectory, "temp", `page-${crypto.randomUUID()}.jpg`);
    await files.write(picture, await (await fetch(answer.url)).blob());
    return picture;
  },
};

async function ask(path: string, commandFor: (url: string) => PdfViewCommand): Promise<PdfViewMessage> {
  const lent = await lendFile(path);
  const { origin } = new URL(lent.server);
  const frame = Object.assign(document.createElement("iframe"), { src: viewerPage(lent), hidden: true });
  frame.setAttribute("sandbox", "allow-scripts allow-same-origin");
  const stop = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    return await new Promise((resolve, reject) => {
      const hear = (event: MessageEvent) => {
        if (event.source !== frame.contentWindow || event.origin !== origin || !event.data?.veldoMessage)
          return;
        const message: PdfViewMessage = JSON.parse(event.data.veldoMessage);
        if (message.event === "error") reject(new Error(message.message));
        else resolve(message);
      };
      window.addEventListener("message", hear, { signal: stop.signal });
      frame.onload = () =>
        frame.contentWindow?.postMessage({ veldoScript: commandScript(commandFor(lent.url)) }, origin);
      timer = setTimeout(() => reject(new Error("The PDF file takes too long")), PATIENCE);
      document.body.append(frame);
    });
  } finally {
    clearTimeout(timer);
    stop.abort();
    frame.remove();
  }
}
