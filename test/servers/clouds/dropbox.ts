/*
 * Answers Dropbox API calls for tests out of the items of one Cloud. A call passes common gates
 * first: bearer token, argument header, request size and, for an upload session, the offset. After
 * them the route picks the reply. Sessions live in an array shared by the calls to one server, and
 * a session's id is its index there, so the start call has to come before appending and finishing.
 */
import { Cloud, hasBearer, jsonOf, pageOf, served } from "./cloud";

const conflict = (summary: string) => ({ status: 409, body: { error_summary: `${summary}/..` } });

const MOST_IN_REQUEST = 150 * 2 ** 20;

export function startDropbox(): Promise<Cloud> {
  const cloud = new Cloud("");
  const sessions: Buffer[] = [];
  function list(path: string, offset?: string) {
    if (path === "/") return { status: 400, body: "The root is the empty path" };
    const folder = cloud.find(path);
    if (!folder) return conflict("path/not_found");
    const { page, next } = pageOf(cloud.children(folder), offset, 500);
    const entries = page.map(({ name, bytes }) => ({
      ".tag": bytes ? "file" : "folder",
      name,
      size: bytes?.length,
    }));
    // The continue call sends nothing but the cursor, so the cursor carries the folder along with
    // the position, as in ["/Books","500"].
    return { body: { entries, has_more: next !== "", cursor: JSON.stringify([path, next]) } };
  }

  return cloud.start((call) => {
    if (!hasBearer(call)) return { status: 401, body: { error_summary: "invalid_access_token/.." } };
    const header = String(call.headers["dropbox-api-arg"] ?? "");
    if (/[^ -~]/.test(header)) return { status: 400 };
    // Content routes use the body for file bytes and pass their arguments in the header; the other
    // routes send them as a JSON body.
    const { path, cursor, mode, commit } = header ? JSON.parse(header) : jsonOf(call);
    if (call.body.length > MOST_IN_REQUEST) return { status: 413 };
    // For a folder listing the cursor is a string without a session_id, so no session is found and
    // the offset check is skipped.
    const session = sessions[cursor?.session_id];
    // The offset has to equal the bytes received so far: after 4,194,304 bytes the next piece must
    // name 4194304. A repeated or skipped piece is refused before it can change the session.
    if (session && session.length !== cursor.offset) return conflict("lookup_failed/incorrect_offset");
    switch (call.route) {
      case "POST api.dropboxapi.com/2/files/list_folder":
        return list(path);
      case "POST api.dropboxapi.com/2/files/list_folder/continue":
        return list(JSON.parse(cursor)[0], JSON.parse(cursor)[1]);
      case "POST api.dropboxapi.com/2/files/delete_v2":
        return cloud.remove(cloud.find(path)) ? { body: {} } : conflict("path_lookup/not_found");
      case "POST content.dropboxapi.com/2/files/upload":
        if (call.headers["content-type"] !== "application/octet-stream") return { status: 400 };
        if (cloud.isFull) return conflict("path/insufficient_space");
        if (cloud.find(path) && mode !== "overwrite") return conflict("path/conflict/file");
        return { body: { id: cloud.put(path, call.body).id } };
      case "POST content.dropboxapi.com/2/files/upload_session/start":
        // The push call returns the new length, so the first session gets the id "0".
        return { body: { session_id: String(sessions.push(call.body) - 1) } };
      case "POST content.dropboxapi.com/2/files/upload_session/append_v2":
        sessions[cursor.session_id] = Buffer.concat([session ?? Buffer.alloc(0), call.body]);
        return { body: "null" };
      case "POST content.dropboxapi.com/2/files/upload_session/finish":
        if (!session || commit.mode !== "overwrite") return conflict("lookup_failed/not_found");
        // The finishing call may bring the last piece itself, so its body is added to the session
        // before the file is stored.
        return { body: { id: cloud.put(commit.path, Buffer.concat([session, call.body])).id } };
      case "GET content.dropboxapi.com/2/files/download":
        return cloud.find(path) ? served(cloud.find(path)?.bytes, call) : conflict("path/not_found");
      default:
        return { status: 400 };
    }
  });
}
