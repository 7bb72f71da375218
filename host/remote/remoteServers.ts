// The app's connections to file servers: one for each of its clients, kept while it is used, and never waited for
// without end.

import type { RemoteEntry, RemoteLogin, RemoteOrder, RemoteReply } from "../../src/device/host/hostProtocol";
import { writeAside } from "../files";
import type { Paths } from "../paths";
import type { SecureStore } from "../secureStore";
import { type Connection, type ConnectionClass, type Progress, RemoteFailure } from "./connection";

/** Milliseconds: for the login, without a sign of life, and without use. */
const LOGIN_TIME = 5_000;
const SILENCE = 60_000;
const IDLE_TIME = 60_000;

const HOST_KEYS = "sftp.servers.hostKeys";

/**
 * Importing on demand means that this table loads ssh2 only once an SFTP login is used.
 */
const protocols: Record<RemoteLogin["protocol"], () => Promise<ConnectionClass>> = {
  sftp: async () => (await import("./sftp")).SftpConnection,
  ftp: async () => (await import("./ftp")).FtpConnection,
  smb: async () => (await import("./smb")).SmbConnection,
};

/**
 * `patience` multiplies the time limits: with 2, a login may take 10 seconds and a silence 120.
 * `gone` gives up this call alone, while closing the line gives up all of its calls.
 */
export interface RemoteCall {
  id: string;
  login: RemoteLogin;
  patience: number;
  order: RemoteOrder;
  progress: Progress;
  gone: AbortSignal;
}

/**
 * The state of one client. `closed` is aborted once and cannot be reset, so a closed line is
 * dropped and the next call makes a new one.
 */
interface Line {
  connection?: Connection;
  /** Ends when all that has been ordered so far has. */
  last: Promise<unknown>;
  closed: AbortController;
  idle?: ReturnType<typeof setTimeout>;
}

export class RemoteServers {
  private readonly lines = new Map<string, Line>();

  constructor(
    private readonly paths: Paths,
    private readonly secure: SecureStore,
  ) {}

  /**
   * Orders with the same id run one after another. A RemoteFailure becomes a reply with its
   * trouble; other errors are thrown to the caller.
   */
  async run(call: RemoteCall): Promise<RemoteReply> {
    const line: Line = this.lines.get(call.id) ?? { last: Promise.resolve(), closed: new AbortController() };
    this.lines.set(call.id, line);
    clearTimeout(line.idle);
    const work = line.last.then(() => this.attempt(line, call));
    const last = work.catch(() => {});
    // There is no await between reading `line.last` and this assignment, so two calls cannot queue
    // behind the same order. The caught promise is kept, so a failed order does not stop the next.
    line.last = last;
    try {
      return { entries: (await work) ?? [] };
    } catch (error) {
      if (error instanceof RemoteFailure) return { trouble: error.trouble, message: error.message };
      throw error;
    } finally {
      // Only the call at the end of the queue starts the idle timer. A closed line must not start
      // one: it would later close a newer line with the same id.
      if (line.last === last && !line.closed.signal.aborted) {
        line.idle = setTimeout(() => this.close(call.id), IDLE_TIME);
      }
    }
  }

  /**
   * Orders still queued fail too, because `within` finds `closed` aborted. A connection still
   * logging in is not in the line yet; `attempt` closes it when the abort ends its wait.
   */
  close(id: string): void {
    const line = this.lines.get(id);
    this.lines.delete(id);
    clearTimeout(line?.idle);
    line?.closed.abort();
    line?.connection?.close();
  }

  closeAll(): void {
    for (const id of this.lines.keys()) this.close(id);
  }

  forgetHostKeys(): void {
    this.secure.set(HOST_KEYS, null);
  }

  private async attempt(line: Line, call: RemoteCall): Promise<RemoteEntry[] | undefined> {
    const { login, patience } = call;
    // The login is used only to open a connection. A kept one goes on with the login it was opened
    // with.
    const kept = line.connection;
    const connection =
      kept ?? new (await protocols[login.protocol]())(login, (key) => this.isKnownKey(login, key));
    const ends = [call.gone, line.closed.signal];
    const name = login.protocol.toUpperCase();
    try {
      if (!kept)
        await within(LOGIN_TIME * patience, `${name} connection timeout`, ends, () => connection.open());
      // Set only after a successful login, so a connection that never opened is not kept.
      line.connection = connection;
      return await within(SILENCE * patience, "The server did not answer in time", ends, (isAlive) =>
        this.carryOut(connection, call.order, (bytes) => {
          isAlive();
          call.progress(bytes);
        }),
      );
    } catch (error) {
      const trouble = error instanceof RemoteFailure ? error.trouble : "other";
      // A missing path is the answer of a working server, so the connection stays. After other
      // troubles its state is unknown and it is closed.
      if (line.connection && trouble === "missing") throw error;
      connection.close();
      // Clearing this makes the second attempt open a new connection, and limits it to one, since
      // `kept` is then undefined.
      line.connection = undefined;
      // Servers close idle connections.
      if (kept && trouble === "unreachable") return this.attempt(line, call);
      throw error;
    }
  }

  /**
   * Only `list` returns entries. The verbs left for the last branch are called as methods of the
   * same name.
   */
  private async carryOut(connection: Connection, order: RemoteOrder, progress: Progress) {
    const { paths } = this;
    if (order.verb === "list") return connection.list(order.path);
    if (order.verb === "rename") await connection.rename(order.path, order.to);
    else if (order.verb === "upload")
      await connection.upload(paths.forRead(order.file), order.path, progress);
    else if (order.verb === "download") {
      await writeAside(paths.forChange(order.file), (file) =>
        connection.download(order.path, file, progress),
      );
    } else await connection[order.verb](order.path);
    return undefined;
  }

  /**
   * The first key seen for a server is stored and accepted; later ones must equal it. Host "NAS"
   * with port 22 is kept as "nas:22", so the spelling's case does not matter.
   */
  private isKnownKey({ host, port }: RemoteLogin, fingerprint: string): boolean {
    const known: Record<string, string> = JSON.parse(this.secure.get(HOST_KEYS) ?? "{}");
    const server = `${host.toLowerCase()}:${port}`;
    if (known[server]) return known[server] === fingerprint;
    this.secure.set(HOST_KEYS, JSON.stringify({ ...known, [server]: fingerprint }));
    return true;
  }
}

/** Gives the work up after `time` without a sign of life, or at one of the `ends`. */
async function within<Result>(
  time: number,
  lateText: string,
  ends: AbortSignal[],
  work: (isAlive: () => void) => Promise<Result>,
): Promise<Result> {
  const closed = new RemoteFailure("other", "The connection was closed");
  // A signal that is already aborted sends no event, so it has to be checked before listening.
  if (ends.some(({ aborted }) => aborted)) throw closed;
  const over = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    return await new Promise((resolve, reject) => {
      const isAlive = () => {
        clearTimeout(timer);
        // The work is not stopped when the wait ends and may still report progress, which would
        // set a new timer here.
        if (over.signal.aborted) return;
        timer = setTimeout(() => reject(new RemoteFailure("unreachable", lateText)), time);
      };
      isAlive();
      for (const end of ends) end.addEventListener("abort", () => reject(closed), { signal: over.signal });
      work(isAlive).then(resolve, reject);
    });
  } finally {
    clearTimeout(timer);
    // Removes the listeners from `ends`; otherwise a long-used line would gather one for each
    // order.
    over.abort();
  }
}
