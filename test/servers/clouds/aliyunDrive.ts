/*
 * Answers the drive's API calls from the file tree in `Cloud`, after checking the token and then
 * the drive's id. An upload takes three calls: "create" hands out a signed URL, the transfer to it
 * checks the bytes and leaves a function in `uploads`, and "complete" runs that function, which
 * adds the file. Content that the tree already holds skips the transfer if the caller can prove
 * that it has the bytes.
 */
import { createHash, randomUUID } from "node:crypto";
import { Cloud, digestOf, hasBearer, type Item, jsonOf, pageOf, served, TOKEN } from "./cloud";

const DRIVE = "77";
const refusal = (status: number, code: string) => ({ status, body: { code } });

const described = ({ id, name, bytes }: Item) => ({
  file_id: id,
  name,
  type: bytes ? "file" : "folder",
  size: bytes?.length,
  punish_flag: name.startsWith("blocked") ? 2 : 0,
});

function proofOf(bytes: Buffer): string {
  // The first eight bytes of the token's MD5, read as a number, modulo the file's length choose
  // where the proof starts. Near the end it is shorter: ten bytes with offset 7 give only three.
  const offset = Number(createHash("md5").update(TOKEN).digest().readBigUInt64BE() % BigInt(bytes.length));
  return bytes.toString("base64", offset, offset + 8);
}

export function startAliyunDrive(): Promise<Cloud> {
  const cloud = new Cloud("VeldoReader");
  const uploads = new Map<string, () => Item | undefined>();

  return cloud.start((call) => {
    if (!hasBearer(call)) return refusal(401, "AccessTokenInvalid");
    const action = call.route.replace("POST openapi.alipan.com/adrive/v1.0/", "");
    if (action === "user/getDriveInfo") return { body: { default_drive_id: DRIVE } };
    const asked = jsonOf(call);
    if (asked.drive_id !== DRIVE) return refusal(400, "InvalidParameter.DriveId");
    if (action === "openFile/complete") {
      // An unknown upload, one whose bytes have not arrived and one with wrong bytes all get the
      // same refusal.
      return uploads.get(asked.upload_id)?.() ? { body: {} } : refusal(400, "InvalidResource.Upload");
    }
    // A path wins over ids. For "list" and "create", which name a parent, `item` is the folder
    // rather than the file.
    const item = asked.file_path
      ? cloud.find(asked.file_path)
      : cloud.items.get(asked.file_id ?? asked.parent_file_id);
    if (!item) return refusal(404, "NotFound.File");
    switch (action) {
      case "openFile/get_by_path":
        return {
          body: {
            ...described(item),
            content_hash: item.bytes && digestOf("sha1", item.bytes).toUpperCase(),
          },
        };
      case "openFile/list": {
        // The marker is an offset: 250 children give the markers "100", "200" and then "".
        const { page, next } = pageOf(cloud.children(item), asked.marker, 100);
        return { body: { items: page.map(described), next_marker: next } };
      }
      case "openFile/delete":
        cloud.remove(item);
        return { body: {} };
      case "openFile/getDownloadUrl":
        return { body: { url: cloud.signedLink((next) => served(item.bytes, next)) } };
      case "openFile/create": {
        const { name, size, content_hash, proof_code } = asked;
        // Only the mode "refuse" returns the existing item; otherwise `add` makes a second one of
        // the same name.
        const there = asked.check_name_mode === "refuse" && cloud.child(item, name);
        if (there || asked.type === "folder") return { body: described(there || cloud.add(item, name)) };
        if (cloud.isFull) return refusal(400, "QuotaExhausted.Drive");
        const known = cloud.known(asked.content_hash_name, content_hash);
        // Knowing the hash is not enough to obtain stored content; the proof must match the stored
        // bytes too.
        if (known && proof_code !== proofOf(known)) return refusal(400, "InvalidParameter.ProofCode");
        if (known) return { body: { ...described(cloud.add(item, name, known)), rapid_upload: true } };
        const upload_id = randomUUID();
        const upload_url = cloud.signedLink(({ headers, body }) => {
          if (headers["content-type"]) return { status: 403, body: "SignatureDoesNotMatch" };
          const isSound =
            body.length === size &&
            digestOf("sha1", body) === content_hash.toLowerCase() &&
            proofOf(body) === proof_code;
          // The transfer itself succeeds even with wrong bytes; the mismatch shows only at
          // "complete".
          uploads.set(upload_id, () => (isSound ? cloud.add(item, name, body) : undefined));
          return {};
        });
        return { body: { file_id: "new", upload_id, rapid_upload: false, part_info_list: [{ upload_url }] } };
      }
      default:
        return refusal(400, "InvalidParameter");
    }
  });
}
