// Baidu's netdisk. An upload announces the hashes of its blocks, then sends the blocks that the service asks for.
// Failures arrive as status 200 with an `errno`.

import { files } from "@/device/storage/files";
import { dig, listAt, textAt } from "../../util/dig";
import {
  baseFolderOf,
  type DownloadTarget,
  type DriveClient,
  DriveError,
  type DriveFileInfo,
  type DriveSetup,
  type DriveTrouble,
  fieldOf,
} from "../driveClient";
import type { DriveHttp } from "../driveHttp";
import { type ByteRange, byteRangesOf, wrongSize } from "../services/byteRanges";
import {
  absolutePath,
  authUrlOf,
  encodeFields,
  type Fields,
  isoTimeOf,
  needed,
  placeOf,
  ServiceApi,
  unlessMissing,
  withQuery,
} from "../services/serviceApi";

const API = "https://pan.baidu.com/rest/2.0/xpan";
const LOCATE = "https://d.pcs.baidu.com/rest/2.0/pcs/file";
/**
 * Hashing and sending must cut the file at the same places, so both use the ranges made with this
 * size.
 */
const BLOCK_SIZE = 4 * 2 ** 20;
const SLICE_SIZE = 256 * 2 ** 10;
/**
 * Also the step by which entriesOf moves its start, so the two cannot drift apart.
 */
const PAGE_SIZE = 1_000;

/** The `return_type` that says: the service already had this content, and has created the file from it. */
const COMPLETE = "2";
/**
 * Looked up with the errno as text; a numeric key such as 111 is the property "111". Numbers not
 * listed here become "other".
 */
const troubles: Record<string, DriveTrouble> = {
  "-6": "refused",
  "-9": "missing",
  "-10": "full",
  // The token has expired. Only "filemanager" uses the number for something else: another task is running.
  111: "refused",
};

/** For the log: a text for each call that can fail, and what its error numbers mean. */
const failures = {
  list: { log: "百度网盘API错误:" },
  filemetas: { log: "获取下载链接失败:" },
  filemanager: {
    log: "百度网盘删除文件API错误:",
    "-9": "文件不存在",
    111: "有其他异步任务正在执行",
    "-7": "文件名非法",
  },
  precreate: { log: "预上传失败:", "-7": "文件或目录名错误或无权访问", "-10": "容量不足" },
  create: {
    log: "创建文件失败:",
    "-7": "文件或目录名错误或无权访问",
    "-8": "文件或目录已存在",
    "-10": "云端容量已满",
    10: "创建文件失败，一般是分片问题",
    31190: "文件不存在，一般是分片上传阶段有问题",
    31355: "参数异常，一般是uploadid参数传的有问题",
    31365: "文件总大小超限",
  },
};

/**
 * Paths are placed below the record's base folder. Requests to the file API go through call, which
 * turns an `errno` into a DriveError; the block uploads and the search for an upload server check
 * their replies themselves.
 */
export class DuboxUtil implements DriveClient {
  private readonly http: DriveHttp;
  private readonly api: ServiceApi;
  private readonly token: { access_token: string };
  private readonly baseFolder: string;

  constructor({ record, http }: DriveSetup) {
    this.http = http;
    // These two numbers come in the body, so the text of the reply is matched. The word boundary
    // keeps a longer number that begins with the same digits from matching.
    this.api = new ServiceApi(http, { "User-Agent": "pan.baidu.com" }, [
      [/"errno":\s*(31034|42000)\b/, "busy"],
    ]);
    this.token = { access_token: fieldOf(record, "access_token") };
    this.baseFolder = baseFolderOf(record);
  }

  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    // A blank folder becomes an empty text, so the base folder itself is listed. A name that is
    // not blank keeps its spaces.
    return (await this.entriesOf(absolutePath(this.baseFolder, folder.trim() && folder))).map((entry) => ({
      name: textAt(entry, "server_filename"),
      size: Number(textAt(entry, "size")),
      type: Number(textAt(entry, "isdir")) ? "folder" : "file",
      modified: isoTimeOf(textAt(entry, "server_mtime")),
    }));
  }

  /**
   * The order is fixed: "precreate" gives the upload id, the id is needed to find a server and to
   * send blocks, and "create" joins the blocks into the file. An error at any step ends the upload
   * before the later ones.
   */
  async uploadFile(from: string, remotePath: string): Promise<void> {
    const path = absolutePath(this.baseFolder, remotePath);
    const { size } = await files.info(from);
    // A file of 10 MiB gives blocks 0 and 1 of 4 MiB and block 2 of 2 MiB. A block's index here is
    // also the place of its hash in `block_list`.
    const blocks = byteRangesOf(size, BLOCK_SIZE);
    const { contentMd5, sliceMd5, blockList } = await calculateFileMd5(from, blocks);
    const block_list = JSON.stringify(blockList);
    // Sent with both "precreate" and "create", so that the two calls describe the same file.
    const file = { path, size, isdir: 0 };
    // `rtype` 3 replaces a file of that path.
    const digests = { block_list, "content-md5": contentMd5, "slice-md5": sliceMd5 };
    const begun = await this.call(
      "precreate",
      {},
      { ...file, autoinit: 1, rtype: 3, ...digests, ...times() },
    );
    // Nothing is left to send, and "create" would have no upload to finish.
    if (textAt(begun, "return_type") === COMPLETE) return;
    // The reply lists block indexes, not hashes. If it asks for 0 and 2, the loop below skips
    // block 1.
    const asked = listAt(begun, "block_list").map(Number);
    // An empty list means: send the first block.
    const wanted = asked.length > 0 ? asked : [0];
    const uploadid = needed(textAt(begun, "uploadid"), "upload id");
    // The server is asked for once for each upload, and all its blocks go there.
    const server = await this.getUploadDomain(path, uploadid);
    for (const [partseq, range] of blocks.entries()) {
      if (!wanted.includes(partseq)) continue;
      const query = { method: "upload", ...this.token, type: "tmpfile", path, uploadid, partseq };
      // The block goes as a form field to the located server, with the token in the address. The
      // status is judged below instead of by the HTTP layer.
      const { status } = await this.http.upload(from, {
        url: withQuery(`${server}/rest/2.0/pcs/superfile2`, query),
        method: "POST",
        headers: this.api.headers,
        range,
        form: { field: "file", filename: `block${partseq}` },
        accept: "any",
      });
      // Stopping here keeps "create" from being called for an upload that lacks a block.
      if (status >= 300) throw new DriveError("other", `分片上传失败: HTTP ${status}`);
    }
    // The list names all blocks, also those that were not asked for, because it describes the
    // whole file.
    await this.call("create", {}, { ...file, block_list, uploadid, rtype: 3, ...times() });
  }

  /**
   * The service gives out contents by file id, not by path. So the parent folder is listed to find
   * the id, "filemetas" turns the id into a link, and the link is downloaded.
   */
  async downloadFile(remotePath: string, target: DownloadTarget): Promise<void> {
    const { folder, name } = placeOf(this.baseFolder, remotePath);
    const entries = await this.entriesOf(absolutePath(...folder));
    const entry = entries.find((listed) => dig(listed, "server_filename") === name);
    if (!entry) throw new DriveError("missing", `文件不存在: ${remotePath}`);
    // The ids are expected as the text of a JSON array, so a single id still needs its brackets.
    const metas = await this.call("filemetas", { fsids: `[${textAt(entry, "fs_id")}]`, dlink: 1 });
    const link = textAt(metas, "list", 0, "dlink");
    if (!link) throw new DriveError("other", `${failures.filemetas.log} ${remotePath}`);
    // The link already has a query, so the token is joined with "&" rather than "?".
    await this.http.download(
      { url: `${link}&${encodeFields(this.token)}`, headers: this.api.headers },
      target,
    );
    // The listed size is the measure for completeness: a shorter or longer file on the disk is
    // reported as an error instead of being taken for the book.
    if ((await files.info(target.path)).size !== Number(textAt(entry, "size"))) throw wrongSize();
  }

  async deleteFile(remotePath: string): Promise<void> {
    const filelist = JSON.stringify([absolutePath(this.baseFolder, remotePath)]);
    // With `async` 0 the service deletes before it answers, so the reply can tell the outcome.
    const reply = await this.call("filemanager", { opera: "delete" }, { async: 0, filelist });
    // The reply as a whole may succeed while a file in it fails. call looks only at the outer
    // errno, so the one for the file is checked here.
    const failed = listAt(reply, "info").find((file) => Number(textAt(file, "errno")) !== 0);
    if (failed) {
      throw new DriveError(
        "other",
        `文件删除失败: ${textAt(failed, "path")}, 错误码: ${textAt(failed, "errno")}`,
      );
    }
  }

  getAuthUrl(redirectUri: string): string {
    return authUrlOf("dubox", redirectUri, { display: "page" });
  }

  /**
   * Goes on as long as every page so far was full. With 1,500 entries the count is 1,000 when
   * start is 1,000, so a second page is fetched; then 1,500 differs from 2,000 and the loop ends.
   * Exactly 1,000 entries cost one more request, which brings nothing.
   */
  private async entriesOf(dir: string): Promise<unknown[]> {
    const entries: unknown[] = [];
    for (let start = 0; entries.length === start; start += PAGE_SIZE) {
      const asked = this.call("list", {
        dir,
        start,
        limit: PAGE_SIZE,
        order: "name",
        desc: 0,
        web: 1,
        folder: 0,
      });
      // Only the first page goes through unlessMissing; an error on a later one must not shorten
      // the list unnoticed.
      entries.push(...listAt(await (start === 0 ? unlessMissing(asked) : asked), "list"));
    }
    return entries;
  }

  /**
   * This service reports its failures in `error_code` instead of `errno`, so the request does not
   * go through call.
   */
  private async getUploadDomain(path: string, uploadid: string): Promise<string> {
    const query = {
      method: "locateupload",
      appid: 671999,
      ...this.token,
      path,
      uploadid,
      upload_version: "2.0",
    };
    const reply = await this.api.json(LOCATE, { query });
    const code = Number(textAt(reply, "error_code"));
    if (code !== 0) throw new DriveError("other", `获取上传域名失败: ${code} ${textAt(reply, "error_msg")}`);
    const servers = listAt(reply, "servers").map((entry) => textAt(entry, "server"));
    // An https address is preferred wherever it stands in the list; otherwise the first server is
    // taken.
    const server = servers.find((address) => address.startsWith("https://")) ?? servers[0];
    if (!server) throw new DriveError("other", "没有可用的上传服务器");
    return server;
  }

  /**
   * The token and the method go into the query, and a form, if given, into the body. A reply is
   * returned only if its errno is 0, so callers need not check that again.
   */
  private async call(method: keyof typeof failures, query: Fields, form?: Fields): Promise<unknown> {
    const reply = await this.api.json(`${API}/${method === "filemetas" ? "multimedia" : "file"}`, {
      query: { method, ...this.token, ...query },
      ...(form && {
        body: encodeFields(form),
        headers: { "Content-Type": "application/x-www-form-urlencoded" },
      }),
    });
    const errno = textAt(reply, "errno");
    if (errno === "0") return reply;
    // The table above explains a number for the method that failed; without an entry there, the
    // service's own message is used.
    const meaning = textAt(failures, method, errno) || textAt(reply, "errmsg");
    // For "list", 111 gives "refused", as the login is no longer valid. For "filemanager" the same
    // number gives "other", so that a busy service is not mistaken for a lost login.
    const trouble = (method === "filemanager" && errno === "111" ? undefined : troubles[errno]) ?? "other";
    throw new DriveError(trouble, `${failures[method].log} errno ${errno} ${meaning}`);
  }
}

/**
 * Gives the three digests that "precreate" wants: one for each block in file order, one for the
 * beginning of the file, and one for the whole. The file is therefore read about twice before
 * anything is sent.
 */
async function calculateFileMd5(path: string, blocks: ByteRange[]) {
  const blockList: string[] = [];
  for (const { offset, length } of blocks) blockList.push(await files.digest(path, "md5", offset, length));
  const sliceMd5 = await files.digest(path, "md5", 0, SLICE_SIZE);
  return { contentMd5: await files.digest(path, "md5"), sliceMd5, blockList };
}

/**
 * The service counts in whole seconds, while Date.now gives milliseconds. The time is that of the
 * call, not that of the local file.
 */
function times(): Fields {
  const now = Math.floor(Date.now() / 1_000);
  return { local_ctime: now, local_mtime: now };
}
