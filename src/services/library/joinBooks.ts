// Makes one book of several copies, and two of two books that have the same key. `joinedBooks.ts` tells the rules.

import { outsideTrash } from "@/kit/library/trash";
import { keyApart } from "@/kit/records/recordKey";
import { ConfigService } from "@/kit/settings/configService";
import { COVER_CHOICES } from "@/kit/sync/coverTasks";
import { copiesAmong, JOINED_BOOKS, type JoinedBook } from "@/kit/sync/joinedBooks";
import type { IsOther } from "@/kit/sync/sameKeys";
import { createQueue } from "@/kit/util/serialQueue";
import { afterWrites, DatabaseService, readColumns } from "../records/databaseService";
import { markPending } from "../sync/pendingOnDrive";
import { BookUtil } from "./bookUtil";
import { currentJoins } from "./currentJoins";
import { bookSettings, moveBooks } from "./moveBook";
import { afterDetails } from "./moveDetails";

const inTurn = createQueue();

/** Copies in the trash don't count. */
export async function findCopies(): Promise<ReadonlyMap<string, JoinedBook>> {
  const repeated = "SELECT md5 FROM books WHERE md5 <> '' GROUP BY md5 HAVING COUNT(*) > 1";
  const sql = `SELECT key, md5 FROM books WHERE md5 IN (${repeated})`;
  const books = await readColumns("books", ["key", "md5"], sql);
  const listed = new Set(outsideTrash(books.map(({ key }) => key)));
  return copiesAmong(books.flatMap(({ key, md5 }) => (listed.has(key) ? [[key, md5]] : [])));
}

/** Joins copies with the book that stays: all copies in the library, or only these. */
export function joinCopies(only?: readonly string[]): Promise<void> {
  // In turn, since a book that is getting a new key seems to have a copy meanwhile.
  return inTurn(async () => {
    const wanted = only && new Set(only);
    for (const [key, copy] of await findCopies()) {
      const known = ConfigService.getObjectConfig<JoinedBook | null>(key, JOINED_BOOKS, null);
      const isKnown = known?.into === copy.into && known.md5 === copy.md5;
      if (wanted?.has(key) !== false && !isKnown) ConfigService.setObjectConfig(key, copy, JOINED_BOOKS);
    }
    await moveJoined();
  });
}

/**
 * Moves what this device still has of joined copies, or has received since from others. Rejects if something could not
 * be moved; the next sync or clean-up goes on with it.
 */
export const finishJoins = (): Promise<void> => inTurn(moveJoined);

async function moveJoined(): Promise<void> {
  const joins = new Map(await currentJoins());
  // A copy that is open now has to wait.
  joins.delete(ConfigService.currentBookKey);
  if (joins.size === 0) return;
  await moveBooks(joins);
  const trash = ConfigService.getAllListConfig("deletedBooks");
  const others = trash.filter((key) => !joins.has(key));
  if (others.length < trash.length) ConfigService.setAllListConfig(others, "deletedBooks");
  const left = (await BookUtil.getBookList()).flatMap(({ key }) => (joins.has(key) ? [key] : []));
  if (left.length === 0) return;
  markPending("cover", left);
  const remove = () => DatabaseService.deleteRecords(left, "books", { keepsFile: true });
  if (!(await afterDetails(joins, remove))) throw new Error("The copies of a book stay");
}

/**
 * Gives this device's book a key of its own when another one in the cloud has the same: the same new key on every device
 * that has the book. The cloud's then comes as a new book. Answers whether there was any.
 */
export function separateBooks(isOther: IsOther): Promise<boolean> {
  return inTurn(async () => {
    const others = (await BookUtil.getBookList()).filter(isOther);
    if (others.length === 0) return false;
    // The reader would go on writing under the old key, which is the other book's then. The next sync tries again.
    if (others.some(({ key }) => key === ConfigService.currentBookKey))
      throw new Error("A book that is open cannot get a key of its own");
    const moves = new Map(others.map(({ key, md5 }) => [key, keyApart(key, md5)]));
    for (const [key, into] of moves) {
      const book = await DatabaseService.getRecord(key, "books");
      if (!book || !(await DatabaseService.saveRecord({ ...book, key: into }, "books")))
        throw new Error("A book cannot get a key of its own");
    }
    const move = () => moveBooks(moves);
    await move();
    // Not journaled: these are no deletions. What is missing here is taken from the cloud.
    for (const key of moves.keys()) {
      for (const name of [...bookSettings, COVER_CHOICES]) ConfigService.deleteObjectConfig(key, name, false);
      if (!(await DatabaseService.deleteRecord(key, "books", false))) throw new Error("The old key stays");
    }
    // What the user has written meanwhile belongs to the same book.
    await afterWrites(move);
    return true;
  });
}
