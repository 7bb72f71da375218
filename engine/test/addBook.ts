import type { EngineMessage } from "../protocol";
import type { Lab, Message } from "./browser";

/** Hands a file to the import as the app does, and returns everything that is posted about it. */
export async function addBook(lab: Lab, name: string, bytes: Uint8Array | null, parserRegex = "") {
  const url = bytes ? lab.stage(name, bytes) : `${lab.url}/dav/missing`;
  const reading = await lab.openPage();
  await reading.settled();
  const extension = name.slice(name.lastIndexOf(".") + 1);
  const values = [url, name, extension, "0a1b", bytes?.length ?? 0, `file:///books/${name}`, parserRegex];
  await reading.page.evaluate(`Pavrik.BookHelper.addMobileBook(...${JSON.stringify(values)})`);
  const answers = await reading.settled();
  await reading.page.close();
  return answers;
}

export function isMetadata(message?: Message): message is Extract<EngineMessage, { event: "metadata" }> {
  return message?.event === "metadata";
}
