// Which copies of books are joined, as far as this device knows. `joinedBooks.ts` tells the rules.

import { ConfigService } from "@/kit/settings/configService";
import { JOINED_BOOKS, type JoinedBook, type Joins, joinsIn } from "@/kit/sync/joinedBooks";
import { readColumns, readKeys } from "../records/databaseService";

/** The copies whose book is in this library, each with the key of that book. */
export async function currentJoins(): Promise<Joins> {
  const joined = ConfigService.getAllObjectConfig<JoinedBook>(JOINED_BOOKS);
  if (Object.keys(joined).length === 0) return new Map();
  if (!(await readKeys("books"))) throw new Error("The table books cannot be read");
  const books = await readColumns("books", ["key", "md5"], "SELECT key, md5 FROM books");
  return joinsIn(joined, new Map(books.map(({ key, md5 }) => [key, md5])));
}
