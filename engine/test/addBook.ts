/*
 * Imports a book into an open page through the engine's helper and collects the messages that
 * follow. Bytes are first put on the lab's server, while null leads to the address of a missing
 * file. A type guard then narrows a message to the metadata one.
 */
import type { EngineMessage } from "../protocol";
import type { Lab, Message, Reading } from "./browser";

/** Imports a file as the app does. Returns all messages that are posted. */
export async function addBook(lab: Lab, reading: Reading, name: string, bytes: Uint8Array | null) {
  const url = bytes ? lab.stage(name, bytes) : `${lab.url}/dav/missing`;
  // Marks earlier messages as read, so that the result holds just those posted from here on.
  await reading.settled(0);
  const extension = name.slice(name.lastIndexOf(".") + 1);
  const values = [url, name, extension, "0a1b", bytes?.length ?? 0, `file:///books/${name}`, ""];
  await reading.page.evaluate(`Pavrik.BookHelper.addMobileBook(...${JSON.stringify(values)})`);
  return reading.settled();
}

export function isMetadata(message?: Message): message is Extract<EngineMessage, { event: "metadata" }> {
  return message?.event === "metadata";
}
