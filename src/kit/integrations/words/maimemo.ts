// MaiMemo: the word becomes a line of a notepad, which is read and written back whole.

import { dig, listAt, textAt } from "@/kit/util/dig";
import { ServiceLink } from "../serviceLink";
import type { ServiceRecord } from "../serviceRecords";
import { bodyOf, logged, type Remember, type WordService } from "./wordService";

const API_BASE = "https://open.maimemo.com/open/api/v1/memo/notepads";
/**
 * Given to new notepads, and also what findOrCreate looks for: a notepad with the right title but
 * another status is passed over.
 */
const status = "PUBLISHED";

/** What the user has entered for the notepad stays: a write replaces all of it. */
function notepadOf(title: string, content: string, before?: unknown) {
  // Values from the existing notepad win, and the title fills in where it has none. For a new
  // notepad there is no `before`, so the defaults apply.
  const entered = { brief: textAt(before, "brief") || title, tags: listAt(before, "tags") };
  return {
    status: textAt(before, "status") || status,
    content,
    title: textAt(before, "title") || title,
    ...entered,
  };
}

const linkFor = (record: ServiceRecord): ServiceLink =>
  new ServiceLink(maimemo.name, record, API_BASE, {
    Authorization: `Bearer ${record.accessToken}`,
    "Content-Type": "application/json",
    Accept: "application/json",
  });

export const maimemo: WordService = {
  name: "MaiMemo",
  mode: "isEnableMaiMemoSync",
  recordKey: "maimemoSyncConfig",
  lack: ({ accessToken, notepadName }) =>
    accessToken && notepadName ? undefined : "config is missing accessToken or notepadName",

  async check(record) {
    await bodyOf(linkFor(record).call("GET", ""));
  },

  async send({ word }, record, remember) {
    const link = linkFor(record);
    const title = record.notepadName?.trim() ?? "";
    // A failure is logged here and leaves no ID, which makes send return false below rather than
    // throw.
    const find = () =>
      findOrCreate(link, title, word, remember).catch((error) =>
        link.log("Failed to resolve notepadId:", error),
      );
    let id = record.notepadId || (await find());
    let notepad = id && (await readNotepad(link, id));
    // Only null, a deleted notepad, leads to a new search. A notepad that could not be read is
    // undefined and may still be there, so it must not be replaced by a new one.
    if (notepad === null) {
      id = await find();
      notepad = id && (await readNotepad(link, id));
    }
    if (!notepad) return false;
    // Trimming also removes the carriage returns of Windows line ends, so "apple\r\n\n pear" gives
    // "apple" and "pear", and the comparison with the word holds.
    const lines = textAt(notepad, "content")
      .split("\n")
      .map((line) => line.trim())
      .filter(Boolean);
    // Also the way out for a notepad that was just created, since findOrCreate makes it with the
    // word already inside.
    if (lines.includes(word)) return true;
    await bodyOf(
      link.call("POST", `/${id}`, { id, notepad: notepadOf(title, [...lines, word].join("\n"), notepad) }),
    ).catch(logged(link, `Failed to add word "${word}" to notepad "${title}" (${id}):`));
    return true;
  },
};

/** Null when the user has deleted it there, and nothing when it could not be read. */
async function readNotepad(link: ServiceLink, id: string): Promise<unknown> {
  // Returns what log returns, which is nothing, so `notepad ?? unread(body)` both logs the reply
  // and gives undefined.
  const unread = (reason: unknown) => link.log("Failed to fetch notepad content:", reason);
  try {
    const reply = await link.call("GET", `/${id}`);
    // Tested on the raw reply, so that a missing notepad gives null and is not treated like other
    // failures.
    if (reply.status === 404) return null;
    const body = await bodyOf(Promise.resolve(reply));
    const notepad = dig(body, "data", "notepad");
    if (dig(notepad, "status") === "DELETED") return null;
    // Written back after a reply that tells nothing, the notepad would lose its words.
    return notepad ?? unread(body);
  } catch (error) {
    unread(error);
  }
}

async function findOrCreate(
  link: ServiceLink,
  title: string,
  word: string,
  remember: Remember,
): Promise<string> {
  const listed = listAt(await bodyOf(link.call("GET", "")), "data", "notepads");
  const known = listed.find(
    (notepad) => dig(notepad, "status") === status && dig(notepad, "title") === title,
  );
  // The second request is made only when no listed notepad matches. The new one starts with the
  // word as its whole content.
  const id =
    textAt(known, "id") ||
    textAt(await bodyOf(link.call("POST", "", { notepad: notepadOf(title, word) })), "data", "notepad", "id");
  // With the ID remembered, later words go straight to the notepad without listing them all.
  if (id) await remember("notepadId", id);
  else link.log("Created notepad but no id returned");
  return id;
}
