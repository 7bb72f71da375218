// A fake of the file server that users run themselves in Docker.

import { contentOfMap, type DriveServer } from "./driveServer";
import { formOf, type SmallReply, type SmallRequest, startSmallServer } from "./frame";

/**
 * The umlaut and the colon test the client's encoding: Basic credentials are split at the first
 * colon, so a password may contain one.
 */
const login = { username: "reader", password: "pässword:1" };
const authorization = `Basic ${Buffer.from(`${login.username}:${login.password}`).toString("base64")}`;

export async function startDocker(): Promise<DriveServer> {
  const stored = new Map<string, Buffer>();

  // Folders exist only as parts of the stored paths. `prefix` is empty or ends in a slash.
  function list(prefix: string) {
    const below = [...stored].filter(([path]) => path.startsWith(prefix));
    const entries = below.map(([path, { length }]) => {
      // With prefix "a/", the path "a/b/1.epub" gives name "b" and deeper "1.epub", hence a
      // directory; "a/1.epub" has no deeper part and is a file.
      const [name, deeper] = path.slice(prefix.length).split("/");
      return [name, deeper ? { name, type: "directory" } : { name, type: "file", size: length }] as const;
    });
    // Keyed by name, so a folder with several files is listed once.
    return [...new Map(entries).values()];
  }

  async function answer(request: SmallRequest): Promise<SmallReply> {
    const { method, url, headers } = request;
    if (headers.authorization !== authorization) return { status: 401 };
    // Appends a slash to a non-empty folder: "books" becomes "books/", while an empty or missing
    // one stays "".
    const prefix = url.searchParams.get("dir")?.replace(/.$/, "$&/") ?? "";
    const path = prefix + url.searchParams.get("filename");
    switch (`${method} ${url.pathname}`) {
      case "GET /list":
        return { body: { files: list(prefix) } };
      case "GET /download":
        return stored.has(path) ? { body: stored.get(path) } : { status: 404, body: "File not found" };
      case "DELETE /delete":
        // Deleting an unknown path still replies with status 200, but with `success: false`.
        return { body: { success: stored.delete(path) } };
      case "POST /upload": {
        const form = await formOf(request);
        const [file, name] = ["file", "filename"].map((field) => form.find((part) => part.name === field));
        if (!file || !name) return { status: 400 };
        stored.set(prefix + name.bytes, file.bytes);
        return { body: { success: true } };
      }
      default:
        return { status: 404 };
    }
  }

  const server = await startSmallServer(answer);
  const record = { url: server.url, ...login };
  const refusedRecord = { ...record, password: "wrong" };
  // `faults` must be the server object itself, because the frame reads its `fault` property anew
  // for each request.
  return { ...contentOfMap(stored), record, refusedRecord, faults: server, stop: server.stop };
}
