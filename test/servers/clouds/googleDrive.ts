/*
 * Imitates version 3 of the Google Drive API, which addresses items by id instead of path. A call
 * is split into a route and an optional id, and an item or parent that it names has to exist
 * before the route is handled. An upload takes two steps: the first call sends the metadata and
 * gets a link in the location header, and the bytes sent to that link are then stored by the
 * callback made in the first step.
 */
import { Cloud, hasBearer, type Item, jsonOf, pageOf, served } from "./cloud";

const FOLDER = "application/vnd.google-apps.folder";
/**
 * Quotes and backslashes inside a quoted value must be escaped: 'it\'s' matches, 'it's' does not.
 */
const TEXT = String.raw`'((?:[^'\\]|\\['\\])*)'`;
/**
 * The clauses are accepted in this order only. Any other query fails to match and is answered with
 * status 400.
 */
const search = new RegExp(
  `^(?:name=${TEXT} and )?(mimeType='${FOLDER}' and )?\\((.*) in parents\\)( and trashed=false)?$`,
);

export function startGoogleDrive(): Promise<Cloud> {
  const cloud = new Cloud("VeldoReader");
  /** By default, the items changed last come first. */
  function list({ q = "", pageToken, pageSize = "100", orderBy }: Record<string, string>) {
    const [, name, onlyFolders, parents, untrashed] = search.exec(q) ?? [];
    if (!parents) return { status: 400, body: "Invalid Value" };
    // For ('12' in parents or '15' in parents) the captured text is '12' in parents or '15', so
    // splitting leaves two quoted ids, and slice removes their quotes. The name is unescaped
    // before it is compared.
    const found = parents
      .split(" in parents or ")
      .flatMap((parent) => cloud.children(cloud.items.get(parent.slice(1, -1)), !untrashed))
      .filter((item) => (!name || item.name === name.replace(/\\(.)/g, "$1")) && !(onlyFolders && item.bytes))
      .sort((a, b) => (orderBy === "createdTime" ? Number(a.id) - Number(b.id) : b.modified - a.modified));
    const { page, next } = pageOf(found, pageToken, pageSize);
    // A file has a size, as text, and no mimeType; a folder has the reverse. The modified value
    // counts milliseconds from a fixed moment.
    const files = page.map(({ id, name, bytes, parent, modified }) => ({
      id,
      name,
      parents: [parent?.id],
      modifiedTime: new Date(1_700_000_000_000 + modified).toISOString(),
      ...(bytes ? { size: String(bytes.length) } : { mimeType: FOLDER }),
    }));
    return { body: { files, ...(next && { nextPageToken: next }) } };
  }
  function uploadSession(store: (bytes: Buffer) => Item) {
    const location = cloud.link(({ headers, body }) => {
      // The whole file has to come in one request: 10 bytes need "bytes 0-9/10".
      if (headers["content-range"] !== `bytes 0-${body.length - 1}/${body.length}`) return { status: 400 };
      if (cloud.isFull)
        return { status: 403, body: { error: { errors: [{ reason: "storageQuotaExceeded" }] } } };
      return { body: { id: store(body).id } };
    });
    return { headers: { location } };
  }

  return cloud.start(
    (call) => {
      if (!hasBearer(call)) return { status: 401 };
      const [, route, id] = /^(.*?)(?:\/(\d+))?$/.exec(call.route.replace("www.googleapis.com", "")) ?? [];
      const item = cloud.items.get(id ?? "");
      if (id && !item) return { status: 404 };
      if (route?.includes("/upload/") && call.query.uploadType !== "resumable") return { status: 400 };
      const { name, parents, mimeType } = jsonOf(call);
      const parent = cloud.items.get(parents?.[0]);
      if (parents && !parent) return { status: 404 };
      switch (route) {
        case "GET /drive/v3/files":
          if (!item) return list(call.query);
          return call.query.alt === "media" ? served(item.bytes, call) : { body: { id } };
        case "POST /drive/v3/files":
          return mimeType === FOLDER ? { body: { id: cloud.add(parent, name).id } } : { status: 400 };
        case "DELETE /drive/v3/files":
          return { status: cloud.remove(item) ? 204 : 404 };
        case "POST /upload/drive/v3/files":
          return uploadSession((bytes) => cloud.add(parent, name, bytes));
        case "PATCH /upload/drive/v3/files":
          return item ? uploadSession((bytes) => cloud.replace(item, bytes)) : { status: 404 };
        default:
          return { status: 400 };
      }
    },
    {
      faultReplies: {
        busy: { status: 403, body: { error: { errors: [{ reason: "userRateLimitExceeded" }] } } },
      },
    },
  );
}
