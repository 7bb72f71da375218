/*
 * Answers Microsoft Graph calls that address OneDrive items by path. The kind of token decides
 * whether the drive's root is open, and addresses are turned into full paths before an item is
 * looked up. Each upload session is a signed link with its own list of fragments and byte count,
 * so sessions do not disturb each other.
 */
import { Cloud, hasBearer, pageOf, served } from "./cloud";

const APP_FOLDER = "Apps/Veldo";
/**
 * In /root:/Books/a.epub:/content the groups are the root, "Books/a.epub" and "/content". The
 * colons set the path apart from the operation.
 */
const address =
  /^(\w+) graph\.microsoft\.com\/v1\.0\/me\/drive\/(root|special\/approot)(?::\/([^:]+):?)?(\/\w+)?$/;

/** Without `isExp`, the token gives access to the app's folder only. */
export function startOneDrive(isExp: boolean): Promise<Cloud> {
  const cloud = new Cloud(isExp ? "VeldoReader" : APP_FOLDER);
  function uploadSession(path: string): string {
    const fragments: Buffer[] = [];
    let have = 0;
    return cloud.signedLink(({ method, headers, body }) => {
      const total = Number(headers["content-range"]?.split("/")[1]);
      // A fragment has to start where the last one ended: after 327,680 bytes, one of equal size
      // starts with "bytes 327680-655359/".
      const range = `bytes ${have}-${have + body.length - 1}/${total}`;
      if (method !== "PUT" || headers["content-range"] !== range) return { status: 416 };
      if (body.length >= 60 * 2 ** 20) return { status: 413 };
      // All fragments but the last must be multiples of 320 KiB.
      if (have + body.length < total && body.length % (320 * 1_024) !== 0) return { status: 400 };
      if (cloud.isFull) return { status: 507, body: { error: { code: "quotaLimitReached" } } };
      fragments.push(body);
      have += body.length;
      if (have < total) return { status: 202, body: { nextExpectedRanges: [`${have}-`] } };
      return { status: 201, body: { id: cloud.put(path, Buffer.concat(fragments.splice(0))).id } };
    });
  }

  return cloud.start((call) => {
    if (!hasBearer(call)) return { status: 401 };
    const [, method, root, below = "", part = ""] = address.exec(call.route) ?? [];
    if (root === "root" && !isExp) return { status: 403 };
    const path = `${root === "root" ? "" : APP_FOLDER}/${decodeURIComponent(below)}`;
    // This comes before the lookup because the file to upload need not exist yet.
    if (method + part === "POST/createUploadSession") return { body: { uploadUrl: uploadSession(path) } };
    const item = cloud.find(path);
    if (!item) return { status: 404, body: { error: { code: "itemNotFound" } } };
    switch (method + part) {
      case "GET":
        return { body: { size: item.bytes?.length } };
      case "GET/content":
        return served(item.bytes, call);
      case "GET/children": {
        const { page, next } = pageOf(cloud.children(item), call.query.skip, 200);
        const value = page.map(({ name, bytes }) => ({
          name,
          ...(bytes ? { size: bytes.length } : { folder: {} }),
        }));
        // One slash is enough after "https:", as the pathname begins with the other.
        return {
          body: { value, ...(next && { "@odata.nextLink": `https:/${call.url.pathname}?skip=${next}` }) },
        };
      }
      case "DELETE":
        cloud.remove(item);
        return { status: 204 };
      default:
        return { status: 400 };
    }
  });
}
