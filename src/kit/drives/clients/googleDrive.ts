// Google Drive addresses files by id and allows duplicate names, which appear when two devices start at the same time.
// Folders of one name are read as one, and new files go into the oldest; of files with one name the newest counts.

import { files } from "@/device/storage/files";
import { dig, listAt, textAt } from "../../util/dig";
import {
  DEFAULT_BASE_FOLDER,
  type DownloadTarget,
  type DriveClient,
  type DriveFileInfo,
  type DriveSetup,
  fieldOf,
  segmentsOf,
} from "../driveClient";
import type { DriveHttp } from "../driveHttp";
import { FolderIds } from "../services/folderIds";
import {
  authUrlOf,
  bearer,
  mimeTypeOf,
  needed,
  notFound,
  placeOf,
  ServiceApi,
  unlessMissing,
} from "../services/serviceApi";

const FILES = "https://www.googleapis.com/drive/v3/files";
/**
 * Uploads begin at this address; searching, downloading, deleting and creating folders use the one
 * above.
 */
const UPLOAD = "https://www.googleapis.com/upload/drive/v3/files";
const FOLDER = "application/vnd.google-apps.folder";

const isFolder = (entry: unknown) => dig(entry, "mimeType") === FOLDER;
/**
 * A quote or backslash in a name would otherwise end or distort the search term: it's becomes
 * 'it\'s'.
 */
const quoted = (text: string) => `'${text.replace(/['\\]/g, "\\$&")}'`;

/**
 * A path is first resolved to folder ids through `folders`, which calls checkFolder for names it
 * does not know. Files are then searched for in all folders of that path at once, so duplicates of
 * folders and files are seen together.
 */
export class GoogleDriveUtil implements DriveClient {
  private readonly http: DriveHttp;
  private readonly api: ServiceApi;
  private readonly isExp: boolean;
  /** The ids of all folders at a path, the oldest first. */
  private readonly folders = new FolderIds<readonly string[]>(
    ["root"],
    (parent, name) => this.checkFolder(parent, name),
    true,
  );

  constructor({ record, http }: DriveSetup) {
    this.http = http;
    // Both arrive with the same status as a refused login.
    this.api = new ServiceApi(http, bearer(fieldOf(record, "access_token")), [
      [/storageQuotaExceeded/, "full"],
      [/rateLimitExceeded/i, "busy"],
    ]);
    // Chooses only which login page getAuthUrl leads to.
    this.isExp = record.isExp === true;
  }

  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    const entries = await this.folders.within(segmentsOf(DEFAULT_BASE_FOLDER, folder), (ids) =>
      this.search(ids),
    );
    const newest = new Map<string, DriveFileInfo>();
    // Keeps one entry for each type and name, so a folder and a file of the same name both stay.
    // The times share one format and can be compared as text: of copies from 10:00 and 12:00 on
    // one day, the later stays whichever comes first. With equal times, the one created later
    // wins.
    for (const entry of entries) {
      const [name, modified] = [textAt(entry, "name"), textAt(entry, "modifiedTime")];
      const type = isFolder(entry) ? "folder" : "file";
      const id = `${type}/${name}`;
      if (modified < (newest.get(id)?.modified ?? "")) continue;
      newest.set(id, { name, size: Number(textAt(entry, "size")), type, modified });
    }
    return [...newest.values()];
  }

  /**
   * Overwrites the file in the oldest folder if there is one, else creates it there. Copies
   * elsewhere are deleted only after the new content has arrived, so a failed upload costs none of
   * them.
   */
  uploadFile(from: string, remotePath: string): Promise<void> {
    const { folder, name } = placeOf(DEFAULT_BASE_FOLDER, remotePath);
    return this.folders.within(folder, async (parents) => {
      // The ids come oldest first, so all devices choose the same folder for new files.
      const [parent = ""] = parents;
      const there = await this.filesOf(name, parents);
      // A copy in a younger folder of the same name is not updated but replaced by one in the
      // oldest, which brings the duplicates together over time.
      const isInPlace = (file: unknown) => listAt(file, "parents").includes(parent);
      const id = textAt(there.find(isInPlace), "id");
      const start = {
        query: { uploadType: "resumable" },
        headers: { "Content-Type": "application/json; charset=UTF-8" },
      };
      // Only opens the session; the bytes follow in a second request to the address in its
      // Location header. PATCH keeps the id of an existing file, while the other branch sends name
      // and parent for a new one.
      const session = await (id
        ? this.api.send(`${UPLOAD}/${id}`, { ...start, method: "PATCH" })
        : this.api.send(UPLOAD, { ...start, json: { mimeType: mimeTypeOf(name), name, parents: [parent] } }));
      // The range names the last byte, not the length: 500 bytes are sent as "bytes 0-499/500".
      const { size } = await files.info(from);
      await this.api.upload(from, {
        url: needed(session.headers.location ?? "", "upload address"),
        headers: {
          ...this.api.headers,
          "Content-Type": "application/zip",
          "Content-Range": `bytes 0-${size - 1}/${size}`,
        },
      });
      // Delete only the files that were there before: another device may be sending the same one.
      for (const file of there) if (textAt(file, "id") !== id) await this.remove(file);
    });
  }

  async downloadFile(remotePath: string, target: DownloadTarget): Promise<void> {
    // The last one is the newest, by the order that filesOf keeps.
    const id = textAt((await this.filesAt(remotePath)).at(-1), "id");
    if (!id) throw notFound(remotePath);
    await this.http.download({ url: `${FILES}/${id}?alt=media`, headers: this.api.headers }, target);
  }

  async deleteFile(remotePath: string): Promise<void> {
    // All copies have to go, or an older one would come to light in the next listing.
    for (const file of await this.filesAt(remotePath)) await this.remove(file);
  }

  /** A folder in the trash would still accept files. */
  startRun(): void {
    this.folders.forget();
  }

  getAuthUrl(redirectUri: string): string {
    return authUrlOf(this.isExp ? "google_exp" : "google", redirectUri);
  }

  private async remove(file: unknown): Promise<void> {
    // Another device may have deleted the file already, which is the wanted result too.
    await unlessMissing(this.api.send(`${FILES}/${textAt(file, "id")}`, { method: "DELETE" }));
  }

  private filesAt(remotePath: string): Promise<unknown[]> {
    const { folder, name } = placeOf(DEFAULT_BASE_FOLDER, remotePath);
    return this.folders.within(folder, (parents) => this.filesOf(name, parents));
  }

  /** The newest last. */
  private async filesOf(name: string, parents: readonly string[]): Promise<unknown[]> {
    // A folder may bear the same name as a file; without the filter, an upload or deletion could
    // hit it.
    const found = (await this.search(parents, `name=${quoted(name)}`)).filter((entry) => !isFolder(entry));
    const timeOf = (entry: unknown) => textAt(entry, "modifiedTime");
    return found.sort((a, b) => (timeOf(a) < timeOf(b) ? -1 : 1));
  }

  /**
   * Finds all folders of this name in any of the folders above, which idOf resolves first. Only if
   * there is none does it create one, so looking up a path, even just to list it, can create
   * folders.
   */
  private async checkFolder(above: string[], name: string): Promise<readonly string[]> {
    const parents = await this.folders.idOf(above);
    const found = await this.search(parents, `name=${quoted(name)}`, `mimeType='${FOLDER}'`);
    // search sorts by creation time, so the oldest folder stands first, as uploadFile expects.
    if (found.length > 0) return found.map((entry) => textAt(entry, "id"));
    // A new folder gets a single parent, the oldest.
    const json = { name, mimeType: FOLDER, parents: parents.slice(0, 1) };
    return [needed(textAt(await this.api.json(FILES, { json }), "id"), "folder id")];
  }

  /** In the order in which they were made. */
  private async search(parents: readonly string[], ...terms: string[]): Promise<unknown[]> {
    // For the ids a and b this gives 'a' in parents or 'b' in parents. The brackets added below
    // are needed, because the other terms are joined to it with "and".
    const places = parents.map((parent) => `${quoted(parent)} in parents`).join(" or ");
    // The service returns only the fields named here. Without `nextPageToken` among them, the loop
    // would end after the first page.
    const query = {
      q: [...terms, `(${places})`, "trashed=false"].join(" and "),
      fields: "nextPageToken,files(id,name,size,mimeType,modifiedTime,parents)",
      orderBy: "createdTime",
      pageSize: 1_000,
    };
    const found: unknown[] = [];
    let pageToken = "";
    // Each further request repeats the same query with the token added. All pages are collected
    // first, since the callers compare duplicates that may lie on different pages.
    do {
      const page = await this.api.json(FILES, { query: pageToken ? { ...query, pageToken } : query });
      found.push(...listAt(page, "files"));
      pageToken = textAt(page, "nextPageToken");
    } while (pageToken);
    return found;
  }
}
