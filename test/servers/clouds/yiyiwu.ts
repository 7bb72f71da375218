/*
 * Answers calls to the 115 API and to the object storage that receives its uploads. An upload
 * starts with /upload/init: content already known is stored once the client proves that it has it,
 * and other content gets an object key. The client then signs a policy with the credentials from
 * get_token and posts the file to the bucket. That key is an index into the shared uploads array,
 * which ties the file to the fields announced at the start.
 */
import { createHmac } from "node:crypto";
import { Cloud, type CloudCall, digestOf, hasBearer, pageOf, partsOf, served } from "./cloud";

const BUCKET = "fhnfile";
/** The largest page of a folder listing, even if more is requested. */
const LARGEST_PAGE = 1_000;
/** The real time, even if a test changes the client's clock. */
const now = () => performance.timeOrigin + performance.now();
const credentials = {
  endpoint: "https://oss.example.org",
  AccessKeyId: "id",
  AccessKeySecret: "secret",
  SecurityToken: "sts",
};
/**
 * The callback has characters outside ASCII, so a client must encode it as UTF-8 before base64 to
 * pass the comparison in objectStorage.
 */
const callback = { callback: '{"callbackUrl":"https://example.org/完成"}', callback_var: '{"x:user":115}' };

const data = (value: unknown) => ({ body: { state: true, data: value } });
const declined = (code: number, message = "") => ({ body: { state: false, code, message, data: [] } });

export function startYiyiwu(): Promise<Cloud> {
  const cloud = new Cloud("VeldoReader", "0");
  const uploads: Record<string, string>[] = [];
  // The target is a folder id with a prefix: "U_1_42" means the folder 42.
  const store = ({ target = "", file_name = "" }: Record<string, string>, bytes: Buffer) =>
    cloud.add(cloud.items.get(target.replace("U_1_", "")), file_name, bytes);

  // Status 1 asks for the file, 7 asks for a proof, and 2 means that the file is stored without an
  // upload.
  function begin(fields: Record<string, string>) {
    if (cloud.isFull) return declined(91005, "空间不足");
    const known = cloud.known("sha1", fields.fileid ?? "");
    if (!known)
      return data({ status: 1, bucket: BUCKET, object: String(uploads.push(fields) - 1), callback });
    if (!fields.sign_key) return data({ status: 7, sign_check: "3-40", sign_key: "key", pick_code: "pick" });
    // The range "3-40" includes both ends, so the proof is the SHA-1 of 38 bytes, in upper-case
    // hex.
    const proof = ["pick", "key", digestOf("sha1", known.subarray(3, 41)).toUpperCase()];
    if (proof.join() !== [fields.pick_code, fields.sign_key, fields.sign_val].join()) return declined(702);
    store(fields, known);
    return data({ status: 2 });
  }

  async function objectStorage(call: CloudCall) {
    const { fields, file } = await partsOf(call);
    const { policy = "", key } = fields;
    const { expiration, conditions } = JSON.parse(Buffer.from(policy, "base64").toString());
    // The signature covers the policy's base64 text, not the JSON inside. The bucket must be the
    // first condition and the key the second.
    const isAllowed =
      !call.headers.authorization &&
      fields.signature === createHmac("sha1", credentials.AccessKeySecret).update(policy).digest("base64") &&
      fields.OSSAccessKeyId === credentials.AccessKeyId &&
      fields["x-oss-security-token"] === credentials.SecurityToken &&
      Date.parse(expiration) > now() &&
      conditions[0].bucket === BUCKET &&
      conditions[1].key === key;
    const begun = uploads[Number(key)];
    if (!isAllowed || !file || !begun) return { status: 403, body: "AccessDenied" };
    // Status 203 counts as success for fetch, so a client has to notice it separately. The file is
    // not stored in this case.
    if (fields.callback !== Buffer.from(callback.callback).toString("base64") || fields["x:user"] !== "115") {
      return { status: 203, body: "CallbackFailed" };
    }
    // The size and both digests, the second over the first 128 KiB, must equal those announced.
    // Joining turns the size into text, like the form's fields.
    const found = [file.length, digestOf("sha1", file), digestOf("sha1", file.subarray(0, 131_072))];
    if (cloud.declines(call) || found.join() !== [begun.file_size, begun.fileid, begun.preid].join())
      return declined(10002);
    return data({ file_id: store(begun, file).id });
  }

  return cloud.start(
    async (call) => {
      // This precedes the bearer check because storage requests are authorised by their signed
      // form and must not have an authorization header.
      if (call.route === `POST ${BUCKET}.oss.example.org`) return objectStorage(call);
      if (!hasBearer(call)) return declined(40140125, "access_token 无效");
      if (cloud.declines(call)) return declined(770004, "已达到当前访问上限");
      const fields = call.method === "POST" ? (await partsOf(call)).fields : call.query;
      // A path takes precedence over an id. The pick code can be looked up as an id because
      // get_info gives the same value for both.
      const item = fields.path
        ? cloud.find(fields.path)
        : cloud.items.get(fields.cid ?? fields.pid ?? fields.file_ids ?? fields.pick_code ?? "");
      switch (call.route.replace("proapi.115.com/open", "")) {
        case "POST /folder/get_info":
          if (item) return data({ file_id: item.id, pick_code: item.id, size_byte: item.bytes?.length });
          // The service has two ways of reporting a missing item.
          return fields.path?.includes(".") ? data([]) : declined(430004);
        case "POST /folder/add":
          return cloud.child(item, fields.file_name ?? "")
            ? declined(20004)
            : data({ file_id: cloud.add(item, fields.file_name ?? "").id });
        case "GET /ufile/files": {
          const all = cloud.children(item);
          const { page } = pageOf(all, fields.offset, Math.min(Number(fields.limit), LARGEST_PAGE));
          const files = page.map(({ id, name, bytes }) => ({
            fid: id,
            fn: name,
            fs: bytes?.length,
            fc: bytes ? "1" : "0",
          }));
          return { body: { state: true, data: files, count: all.length } };
        }
        case "POST /ufile/delete":
          return cloud.remove(item) ? data([]) : declined(430004);
        case "POST /ufile/downurl":
          return item
            ? data({ [item.id]: { url: { url: cloud.signedLink((next) => served(item.bytes, next)) } } })
            : declined(430004);
        case "POST /upload/init":
          return begin(fields);
        case "GET /upload/get_token":
          // The credentials expire an hour from the real time, the same clock that the policy is
          // checked against.
          return data({ ...credentials, Expiration: new Date(now() + 3_600_000).toISOString() });
        default:
          return { status: 404 };
      }
    },
    { faultReplies: { busy: declined(406, "已达到当前访问上限，请稍后再试") } },
  );
}
