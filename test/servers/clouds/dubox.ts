/*
 * Plays a block-based file service for tests, with listing, deletion, upload and download links.
 * An upload goes through precreate, which keeps the form and returns its index as uploadid, then
 * superfile2 for each lacking block, then create, which joins the blocks and compares them with
 * what was announced. Blocks are kept by digest beyond a single upload, so later uploads can reuse
 * them. Most failures are told by an errno in the body, a few by an HTTP status.
 */
import { Cloud, digestOf, pageOf, partsOf, served, TOKEN } from "./cloud";

const BLOCK_SIZE = 4_194_304;
const errno = (code: number, more = {}) => ({ body: { errno: code, ...more } });

/**
 * Uploads are sent in blocks, identified by their digests. The service keeps all blocks and asks only for missing ones,
 * the last one first; an empty list means the first block. If it already has the whole content, the file exists at
 * once.
 */
export function startDubox(): Promise<Cloud> {
  const cloud = new Cloud("VeldoReader");
  const blocks = new Map<string, Buffer>();
  const uploads: Record<string, string>[] = [];

  function create(begun: Record<string, string>) {
    const parts: (Buffer | undefined)[] = JSON.parse(begun.block_list ?? "").map((digest: string) =>
      blocks.get(digest),
    );
    // Absent blocks are left out of the joined bytes; the checks below then fail on the block
    // length, the total size or the digest.
    const bytes = Buffer.concat(parts.filter((part) => part !== undefined));
    // A file of 5,000,000 bytes has to consist of blocks of 4,194,304 and 805,696 bytes. The size
    // in the form is text, hence the conversion. The slice digest covers the first 256 KiB, or the
    // whole file if it is shorter.
    const isSound =
      parts.slice(0, -1).every((part) => part?.length === BLOCK_SIZE) &&
      String(bytes.length) === begun.size &&
      digestOf("md5", bytes) === begun["content-md5"] &&
      digestOf("md5", bytes.subarray(0, 262_144)) === begun["slice-md5"];
    if (!isSound) return errno(10);
    // An existing file is replaced only if the client sends rtype 3.
    if (cloud.find(begun.path ?? "") && begun.rtype !== "3") return errno(-8);
    cloud.put(begun.path ?? "", bytes);
    return errno(0);
  }

  return cloud.start(
    async (call) => {
      const { query, headers } = call;
      // The error code for an expired token. Another operation uses the same code for something else.
      if (query.access_token !== TOKEN) return errno(111);
      if (headers["user-agent"] !== "pan.baidu.com") return { status: 403 };
      if (cloud.declines(call)) return errno(31034);
      const isForm = headers["content-type"] === "application/x-www-form-urlencoded";
      const form = Object.fromEntries(new URLSearchParams(isForm ? String(call.body) : ""));
      // A call without an uploadid gives NaN as the index, which finds nothing, so begun is
      // undefined.
      const begun = uploads[Number(query.uploadid ?? form.uploadid)];
      // Several operations share one path, so the method parameter is part of the key, as in "POST
      // pan.baidu.com/xpan/file create".
      switch (`${call.route.replace("/rest/2.0", "")} ${query.method}`) {
        case "GET pan.baidu.com/xpan/file list": {
          const folder = cloud.find(query.dir ?? "");
          const list = pageOf(cloud.children(folder), query.start, query.limit).page.map(
            ({ id, name, bytes }) => ({
              fs_id: Number(id),
              server_filename: name,
              size: bytes?.length ?? 0,
              isdir: bytes ? 0 : 1,
              server_mtime: 1_700_000_000,
            }),
          );
          return folder ? errno(0, { list }) : errno(-9);
        }
        case "POST pan.baidu.com/xpan/file filemanager": {
          const [path] = JSON.parse(form.filelist ?? "");
          // The outer errno is 0 even if nothing was deleted. The failure is in the entry of info,
          // where a client has to look for it.
          return errno(0, {
            info: [{ path, errno: query.opera === "delete" && cloud.remove(cloud.find(path)) ? 0 : -9 }],
          });
        }
        case "POST pan.baidu.com/xpan/file precreate": {
          if (cloud.isFull) return errno(-10);
          const digests: string[] = JSON.parse(form.block_list ?? "");
          const known = cloud.known("md5", form["content-md5"] ?? "");
          if (known)
            return errno(0, { return_type: 2, info: { path: cloud.put(form.path ?? "", known).name } });
          // If blocks 0 and 2 of four are lacking, this is [2, 0]. With nothing lacking the list
          // is empty too, so that reply looks the same as one asking for the first block alone.
          const lacking = digests.flatMap((digest, at) => (blocks.has(digest) ? [] : [at])).reverse();
          return errno(0, {
            return_type: 1,
            uploadid: String(uploads.push(form) - 1),
            block_list: lacking.join() === "0" ? [] : lacking,
          });
        }
        case "GET d.pcs.baidu.com/pcs/file locateupload":
          // The upload route below answers on the second host only, so a client that blindly takes
          // the first entry cannot send its blocks.
          return {
            body: {
              error_code: 0,
              servers: [{ server: "http://plain.invalid" }, { server: "https://c3.pcs.example.org" }],
            },
          };
        case "POST c3.pcs.example.org/pcs/superfile2 upload": {
          const { file } = await partsOf(call);
          // The expected digest comes from the announced list. A block with other content, or sent
          // under the wrong number, is refused and does not enter the shared map.
          const digest = JSON.parse(begun?.block_list ?? "")[Number(query.partseq)];
          if (!file || query.path !== begun?.path || digestOf("md5", file) !== digest) return { status: 400 };
          blocks.set(digest, file);
          return { body: { md5: digest } };
        }
        case "POST pan.baidu.com/xpan/file create":
          // Fields of this form override those kept from precreate, so the checks use the values
          // sent last.
          return begun ? create({ ...begun, ...form }) : errno(31355);
        case "GET pan.baidu.com/xpan/multimedia filemetas": {
          const item = cloud.items.get(String(JSON.parse(query.fsids ?? "")[0]));
          // The link checks the token and the user agent on its own when it is followed.
          const link = cloud.link((next) =>
            next.query.access_token === TOKEN && next.headers["user-agent"] === "pan.baidu.com"
              ? served(item?.bytes, next)
              : { status: 403 },
          );
          // The link already has a query, so a client must add its token with an ampersand.
          return errno(0, { list: item ? [{ dlink: `${link}?fid=${item.id}` }] : [] });
        }
        default:
          return errno(2);
      }
    },
    { faultReplies: { busy: errno(31034) } },
  );
}
