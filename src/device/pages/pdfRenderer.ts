// The PDF page renderer: how many pages a file has, and one of them as a picture. The file is read in a page of the
// local server that nobody sees, never in the app's own, and only as far as it is needed.

import type { PdfViewCommand, PdfViewMessage } from "@engine/protocol";
import { type Lent, lendFile } from "../network/localServer";
import { cacheDirectory, files } from "../storage/files";

/** Loads a page out of sight, runs a script in it, and answers the first message that it posts. */
export type AskPage = (uri: string, script: string, patience: number) => Promise<string>;

const PATIENCE = 60_000;
let pictures = 0;

export const viewerPage = ({ server }: Lent) => `${server}/pdfview.html`;
export const commandScript = (command: PdfViewCommand) => `pdfView(${JSON.stringify(command)})`;

export function pdfRenderer(askPage: AskPage) {
  async function ask(path: string, commandFor: (url: string) => PdfViewCommand): Promise<PdfViewMessage> {
    const lent = await lendFile(path);
    const answer = await askPage(viewerPage(lent), commandScript(commandFor(lent.url)), PATIENCE).finally(
      () => lent.copy && files.remove(lent.copy).catch(() => {}),
    );
    const message: PdfViewMessage = JSON.parse(answer);
    if (message.event === "error") throw new Error(message.message);
    return message;
  }

  return {
    async count(path: string, password = ""): Promise<number> {
      const answer = await ask(path, (url) => ({ name: "count", url, password }));
      return answer.event === "loaded" ? answer.pageCount : 0;
    },

    /** Answers the address of a JPEG file in the cache, which is the caller's to remove. At scale 1 a point is a dot. */
    async render(path: string, index: number, scale = 1, password = ""): Promise<string> {
      const answer = await ask(path, (url) => ({ name: "render", url, password, index, scale }));
      if (answer.event !== "picture" || !answer.url.startsWith("data:image/"))
        throw new Error("No picture came");
      pictures += 1;
      const picture = files.join(cacheDirectory, "temp", `page-${Date.now()}-${pictures}.jpg`);
      const data = atob(answer.url.slice(answer.url.indexOf(",") + 1));
      await files.write(
        picture,
        Uint8Array.from(data, (letter) => letter.charCodeAt(0)),
      );
      return picture;
    },
  };
}
