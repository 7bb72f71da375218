// The app's settings and pending changes, in `app.db`. Writes are on the disk when the call returns, so a killed host
// loses nothing that it has confirmed.

import { join } from "node:path";
import { ChangeStore } from "../src/device/storage/changeStore";
import { HostFailure } from "./paths";
import { SqliteFile } from "./sqlite";

export class DataFolderInUse extends Error {}

export class DataStore extends ChangeStore {
  private constructor(private readonly db: SqliteFile) {
    super(db);
  }

  /** Opens the store and holds it: a second host on the same folder gets `DataFolderInUse`. */
  static open(folder: string): DataStore {
    const path = join(folder, "app.db");
    const db = new SqliteFile(path);
    try {
      // The lock lives as long as this process, however it ends.
      db.exec("PRAGMA locking_mode = EXCLUSIVE");
      db.exec("PRAGMA journal_mode = WAL");
      db.exec("BEGIN EXCLUSIVE; COMMIT;");
      const store = new DataStore(db);
      const [found] = db.all("PRAGMA quick_check(1)");
      if (found?.quick_check !== "ok") throw new Error(`malformed: ${found?.quick_check}`);
      return store;
    } catch (error) {
      db.close();
      const message = String(error);
      if (/locked|busy/i.test(message)) throw new DataFolderInUse(folder);
      if (!/malformed|not a database/.test(message)) throw error;
      const advice = "Move it away to begin with new settings; books and notes stay.";
      throw new HostFailure("other", `${path} is damaged. ${advice}`);
    }
  }

  close(): void {
    this.db.close();
  }
}
