/*
 * Answers Yandex Disk calls for tests, with the path in the query and failures as HTTP statuses.
 * Uploads and downloads take two steps: the first call returns a signed link, and the bytes then
 * pass through that link.
 */
import { Cloud, pageOf, parentOf, served, TOKEN } from "./cloud";

export function startYandexDisk(): Promise<Cloud> {
  const cloud = new Cloud("VeldoReader");
  return cloud.start(({ route, query, headers }) => {
    if (headers.authorization !== `OAuth ${TOKEN}`) return { status: 401 };
    // A client that sends no limit gets pages of 20 items.
    const { path = "", offset, limit = 20, overwrite } = query;
    const item = cloud.find(path);
    const hasParent = cloud.find(parentOf(path)) !== undefined;
    switch (route.replace("cloud-api.yandex.net/v1/disk", "")) {
      case "GET /resources": {
        const all = cloud.children(item);
        const items = pageOf(all, offset, limit).page.map(({ name, bytes }) => ({
          name,
          size: bytes?.length,
          type: bytes ? "file" : "dir",
        }));
        // The total counts the whole folder, not the page, so a client can tell whether to ask for
        // more.
        return item ? { body: { _embedded: { items, total: all.length } } } : { status: 404 };
      }
      case "PUT /resources":
        if (item || !hasParent) return { status: 409 };
        cloud.put(path);
        return { status: 201 };
      case "DELETE /resources":
        return { status: cloud.remove(item) ? 204 : 404 };
      case "GET /resources/upload": {
        // Conflicts and free space are checked when the link is requested, not when the bytes
        // arrive.
        if (!hasParent || (item && overwrite !== "true")) return { status: 409 };
        if (cloud.isFull) return { status: 507 };
        const href = cloud.signedLink(({ body }) => ({ status: 201, body: cloud.put(path, body).id }));
        return { body: { href } };
      }
      case "GET /resources/download":
        return item
          ? { body: { href: cloud.signedLink((next) => served(item.bytes, next)) } }
          : { status: 404 };
      default:
        return { status: 400 };
    }
  });
}
