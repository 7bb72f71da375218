// Exchanges reading positions with a KOReader sync server, book by book: the newer one holds.

import { md5 } from "@noble/hashes/legacy.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";
import type { Book } from "../records/records";
import type { ConfigStore, StoredObject } from "../settings/configService";
import type { SecretStore } from "../settings/secretFields";
import { textAt } from "../util/dig";
import {
  KOReaderRequestError,
  koreaderDeviceName,
  normalizeKOReaderPercentage,
  normalizeKOReaderUrl,
} from "./koreaderProtocol";
import {
  authUser,
  createUser,
  getBookProgress,
  type KOReaderAccount,
  type KOReaderProgress,
  updateBookProgress,
} from "./koreaderServer";
import { type ServiceRecord, ServiceRecords } from "./serviceRecords";

export type KOReaderSyncCounters = Record<
  `${"checked" | "matched" | "pulled" | "pushed" | "skipped"}Books`,
  number
> & {
  /** Why the first of the books that failed did. */
  failure?: unknown;
};

/** The id under which the server knows a book's file; nothing when the file is not here. */
type DocumentIdOf = (book: Book) => Promise<string | null>;

const log = (line: string, ...details: unknown[]) => console.error(`[KOReader] ${line}`, ...details);
const now = () => Math.floor(Date.now() / 1_000);

export class KOReaderUtil {
  constructor(
    private readonly settings: ConfigStore,
    private readonly tokens: SecretStore & { getFingerprint(): Promise<string> },
    private readonly database: { getAllRecords(table: "books"): Promise<Book[]> },
  ) {}

  /** Signs in, and registers a name that the server does not know yet. */
  async verifyAndBuildKOReaderSyncConfig(input: ServiceRecord): Promise<KOReaderAccount> {
    const password = input.password?.trim();
    const account = accountOf(
      password ? { ...input, passwordHash: bytesToHex(md5(utf8ToBytes(password))) } : input,
    );
    if (!account) throw new Error("Please fill in all fields");
    const { username, serverUrl } = account;
    await authUser(account).catch(async (refusal) => {
      log(`Auth failed for user "${username}" at ${serverUrl}, attempting to create user:`, refusal);
      try {
        await createUser(account);
        await authUser(account);
      } catch (error) {
        log(`Failed to create user "${username}":`, error);
        // The name is taken, or the server registers nobody: then it is the login that was wrong.
        throw error instanceof KOReaderRequestError ? refusal : error;
      }
    });
    return account;
  }

  async getKOReaderSyncConfig(): Promise<KOReaderAccount | undefined> {
    try {
      const account = accountOf(
        await new ServiceRecords(this.settings, this.tokens).read("koReaderSyncConfig"),
      );
      if (!account) log("Incomplete config — missing fields");
      return account;
    } catch (error) {
      log("Failed to read koReaderSyncConfig:", error);
    }
  }

  /** Rejects only before the first book; what fails later costs that one book, and is answered. */
  async syncKOReaderProgress(documentIdOf: DocumentIdOf): Promise<KOReaderSyncCounters> {
    const account = await this.getKOReaderSyncConfig();
    if (!account) throw new Error("Please configure the KOReader sync server first");
    await authUser(account);
    const deviceId = await this.resolveDeviceId();
    const counters: KOReaderSyncCounters = {
      checkedBooks: 0,
      matchedBooks: 0,
      pulledBooks: 0,
      pushedBooks: 0,
      skippedBooks: 0,
    };

    const exchange = async (book: Book) => {
      // Not logged: most books of a large library were never opened.
      if (!this.getLocalRecordLocation(book.key).xpath) return "skippedBooks";
      const document = await this.documentId(book, documentIdOf);
      if (!document) {
        log(`Skipping "${book.name}": failed to compute partial MD5 for document ID`);
        return "skippedBooks";
      }
      const remote = await getBookProgress(account, document);
      if (remote) counters.matchedBooks += 1;
      // Only now: the book may have been read on while the server was asked.
      const location = this.getLocalRecordLocation(book.key);
      const local = buildLocalUploadPayload(document, location, deviceId);
      const lead = remote ? leadOver(remote, local, Number(location.timestamp) || 0) : 1;
      if (lead > 0) await updateBookProgress(account, local);
      else if (remote && lead < 0) this.persistKOReaderMetadata(book.key, location, remote);
      return lead > 0 ? "pushedBooks" : lead < 0 ? "pulledBooks" : "skippedBooks";
    };

    for (const book of await this.database.getAllRecords("books")) {
      const outcome = await exchange(book).catch((error) => {
        log(`Unexpected error syncing book "${book.name}" (key: ${book.key}):`, error);
        // Some servers know only the books of their own library.
        const isUnknown = error instanceof KOReaderRequestError && error.status === 404;
        if (!isUnknown) counters.failure ??= error;
        return "skippedBooks" as const;
      });
      counters.checkedBooks += 1;
      counters[outcome] += 1;
    }
    return counters;
  }

  private getLocalRecordLocation(bookKey: string): StoredObject {
    return this.settings.getObjectConfig<StoredObject>(bookKey, "recordLocation", {});
  }

  private persistKOReaderMetadata(bookKey: string, local: StoredObject, remote: KOReaderProgress): void {
    const pulled = {
      percentage: String(remote.percentage),
      xpath: remote.progress,
      timestamp: remote.timestamp || now(),
    };
    this.settings.setObjectConfig(bookKey, { ...local, ...pulled }, "recordLocation");
  }

  private async documentId(book: Book, documentIdOf: DocumentIdOf): Promise<string | null> {
    const known = textAt(this.settings.getObjectConfig(book.key, "koreaderBooks", {}), "document");
    if (known) return known;
    const document = await documentIdOf(book);
    if (document) this.settings.setObjectConfig(book.key, { document }, "koreaderBooks");
    return document;
  }

  private async resolveDeviceId(): Promise<string> {
    const id = await this.tokens
      .getFingerprint()
      .catch((error) => log("Failed to get device fingerprint, using fallback ID:", error));
    return id || "veldo-reader";
  }
}

function accountOf({
  serverUrl = "",
  username = "",
  passwordHash = "",
}: ServiceRecord): KOReaderAccount | undefined {
  const account = {
    serverUrl: normalizeKOReaderUrl(serverUrl),
    username: username.trim(),
    passwordHash: passwordHash.trim(),
  };
  return Object.values(account).every(Boolean) ? account : undefined;
}

function buildLocalUploadPayload(
  document: string,
  location: StoredObject,
  deviceId: string,
): KOReaderProgress {
  return {
    document,
    percentage: normalizeKOReaderPercentage(textAt(location, "percentage")),
    progress: textAt(location, "xpath"),
    device: koreaderDeviceName,
    device_id: deviceId,
    timestamp: Number(location.timestamp) || now(),
  };
}

/**
 * Above 0 when this device's position is the newer one. What it has sent itself comes back with the server's clock, which
 * may run ahead: that is never news.
 */
function leadOver(remote: KOReaderProgress, local: KOReaderProgress, localTime: number): number {
  if (remote.device_id === local.device_id) return remote.progress === local.progress ? 0 : 1;
  return localTime - remote.timestamp;
}
