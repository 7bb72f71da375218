/*
 * Answers the drive's API calls from the file tree in `Cloud`, whose root has the id "0" here. A
 * call must carry the token; then the id in its path is resolved to an item, and the route, with
 * that id replaced by "ID", selects the reply. Creating, renaming and uploading refuse a name that
 * the folder already has, which `Cloud.add` itself would allow.
 */
import { Cloud, hasBearer, jsonOf, pageOf, partsOf, served } from "./cloud";

const nameInUse = { status: 409, body: { code: "item_name_in_use" } };

export function startBox(): Promise<Cloud> {
  const cloud = new Cloud("VeldoReader", "0");
  return cloud.start(async (call) => {
    if (!hasBearer(call)) return { status: 401 };
    // Takes the first path segment made only of digits: "folders/1001/items" gives "1001", while
    // "2.0" does not match because of its dot.
    const id = /\/(\d+)(\/|$)/.exec(call.route)?.[1];
    // Routes without an id get the root, just to pass the next check; an unknown id stays
    // undefined and ends in 404.
    const item = cloud.items.get(id ?? "") ?? (id ? undefined : cloud.root);
    if (!item) return { status: 404, body: { code: "not_found" } };
    const { name, parent } = jsonOf(call);
    switch (call.route.replace(`/${id}`, "/ID")) {
      case "GET api.box.com/2.0/folders/ID/items": {
        const all = cloud.children(item);
        // A page has 100 entries by default and at most 1,000. The caller compares its offset with
        // `total_count`, since no next offset is returned.
        const { page } = pageOf(all, call.query.offset, Math.min(1_000, Number(call.query.limit ?? 100)));
        const entries = page.map(({ id, name, bytes }) => ({
          id,
          name,
          type: bytes ? "file" : "folder",
          size: call.query.fields?.includes("size") ? bytes?.length : undefined,
        }));
        return { body: { entries, total_count: all.length } };
      }
      case "POST api.box.com/2.0/folders":
        if (cloud.child(cloud.items.get(parent.id), name)) return nameInUse;
        return { status: 201, body: { id: cloud.add(cloud.items.get(parent.id), name).id } };
      case "GET api.box.com/2.0/files/ID/content":
        // The content comes from a second, one-time address, which unlike a signed link accepts a
        // request that still carries the token.
        return { status: 302, headers: { location: cloud.link((next) => served(item.bytes, next)) } };
      case "PUT api.box.com/2.0/files/ID":
        // Renames in place, so the id and the content stay.
        return cloud.child(item.parent, name)
          ? nameInUse
          : { body: { id: Object.assign(item, { name }).id } };
      case "DELETE api.box.com/2.0/files/ID":
        cloud.remove(item);
        return { status: 204 };
      case "POST upload.box.com/api/2.0/files/content": {
        const { fields, file } = await partsOf(call);
        // `partsOf` yields the file only if it is the last part, so attributes sent after it lead
        // here.
        if (!file || !fields.attributes)
          return { status: 400, body: { code: "metadata_after_file_contents" } };
        const wanted = JSON.parse(fields.attributes);
        const folder = cloud.items.get(wanted.parent.id);
        if (cloud.isFull) return { status: 403, body: { code: "storage_limit_exceeded" } };
        if (cloud.child(folder, wanted.name)) return nameInUse;
        return { status: 201, body: { entries: [{ id: cloud.add(folder, wanted.name, file).id }] } };
      }
      default:
        return { status: 400 };
    }
  });
}
