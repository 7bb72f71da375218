// Gives a book the details of its copy (title, author, description) if the user has edited these last. Details that were
// never edited came with the file, and give way.

import { keepingPassword } from "@/kit/library/bookKind";
import type { Book } from "@/kit/records/records";
import { SqlStatement } from "@/kit/records/sqlStatement";
import { ConfigService } from "@/kit/settings/configService";
import type { Joins } from "@/kit/sync/joinedBooks";
import { afterWrites, peekRecords, recordAddress, writeWithJournal } from "../records/databaseService";

interface Details {
  book: Book;
  /** The time of the last edit. */
  time: number;
}

/** The table has to be open. Rejects if the details cannot be moved. */
export const moveDetails = (moves: Joins): Promise<void> => afterDetails(moves, async () => {});

/** Runs `work`, such as deleting the copies, at a moment when no copy has details that its book should have. */
export function afterDetails<Result>(moves: Joins, work: () => Promise<Result>): Promise<Result> {
  return afterWrites(async () => {
    const changes = detailsToMove(moves);
    if (changes.length === 0) return work();
    const rows = changes.map(({ book }) => SqlStatement.jsonToSqlite.books(book));
    const entries = changes.map(({ book, time: edited }) => {
      const address = recordAddress("books", book.key);
      const known = ConfigService.getSyncRecord(address);
      // The book may have changed later than its copy was edited, if not by an edit.
      const time = known.operation === "update" ? Math.max(edited, known.time + 0.5) : edited;
      return { address, entry: { ...ConfigService.nextSyncRecord(address, "update"), time, edited } };
    });
    const statement = SqlStatement.sqlStatement.saveManyStatement.books;
    if (!(await writeWithJournal("books", statement, [JSON.stringify(rows)], entries)))
      throw new Error("The details of a book cannot be moved");
    return afterDetails(moves, work);
  });
}

function detailsToMove(moves: Joins): Details[] {
  const copies = peekRecords([...moves.keys()], "books");
  const wanted = new Set(copies.map(({ key }) => moves.get(key) ?? ""));
  const books = new Map(peekRecords([...wanted], "books").map((book) => [book.key, detailsOf(book)]));
  const changes = new Map<string, Details>();
  for (const copy of copies) {
    const into = moves.get(copy.key) ?? "";
    const own = changes.get(into) ?? books.get(into);
    const change = own && lastOf(own, detailsOf(copy));
    if (change && change !== own) changes.set(into, change);
  }
  return [...changes.values()];
}

/**
 * A record's first journal entry is a "save". Whatever its time, it gives way to an edit, also between devices. When a
 * record is brought back, its entry becomes an "update" without an edit. So that counts as older than any certain edit.
 */
function detailsOf(book: Book): Details {
  const entry = ConfigService.getSyncRecord(recordAddress("books", book.key));
  const { operation, time, revives = -1, edited = time > revives ? time : time / 1_000_000 } = entry;
  return { book, time: (operation === "update" && edited) || -1 };
}

function lastOf(own: Details, copy: Details): Details {
  const [last, other] = copy.time > own.time ? [copy, own] : [own, copy];
  // Without its password, a protected PDF does not open.
  const description = keepingPassword(last.book.description, other.book.description);
  const hasPassword = description !== last.book.description;
  if (last === own && !hasPassword) return own;
  const { key, md5, format, size, path } = own.book;
  // Like all that is no edit, a password that is added counts as only half a millisecond newer.
  const time = Math.max(last.time, 0) + (hasPassword ? 0.5 : 0);
  return { book: { ...last.book, description, key, md5, format, size, path }, time };
}
