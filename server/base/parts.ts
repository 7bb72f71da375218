// What every route of the server may use.

import type { Database } from "./database";
import type { ServerKey } from "./keys";
import type { LargeTurns } from "./largeTurns";
import type { Mailer } from "./mail";
import type { Settings } from "./settings";

export interface Parts {
  folder: string;
  settings: Settings;
  db: Database;
  key: ServerKey;
  /** The address of the app's window, of the app that has started this server for itself. */
  appOrigin?: () => string | undefined;
  /** Null without a mail service. */
  mailer: Mailer | null;
  turns: LargeTurns;
  /** Seconds since 1970, as the replies count. */
  now: () => number;
  /** Prints a line for the operator. */
  print: (line: string) => void;
}
