/*
 * Runs the shared drive contract against SFTP, FTP and SMB, and adds cases that concern servers
 * with a connection of their own. The common cases take a drive and its test server from the
 * contract and provoke trouble by setting the server's fault function; SMB gets further cases
 * about shares, name patterns and its external program. The tests at the end start OpenSSH itself,
 * for host keys and for renaming, and are skipped where that program is not found.
 */
import { randomBytes } from "node:crypto";
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { forgetHostKeys } from "@/device/network/remoteFiles";
import { programOf } from "../../../../scripts/debianPackages.mjs";
import { type ContractOptions, describeDriveContract, writeLocal } from "../../../../test/drives/contract";
import { startOpenSsh } from "../../../../test/servers/fileServers";
import { FILE_SIZE } from "../../../../test/servers/frame";
import { freePort } from "../../../../test/servers/realServer";
import { SyncUtil } from "../syncUtil";

const more: ContractOptions["more"] = {
  "a connection that the server dropped is made again": async ({ drive, server }) => {
    // The first listing opens the connection, so that the fault below meets one that is already in
    // use.
    await server.write("kept/1.epub", Buffer.from("text"));
    await drive.listFiles("kept");
    let drops = 1;
    // The counter lets only the first call fail: 1 is above 0, and after that it is 0 or less. The
    // listing passes only if the client tries again by itself.
    server.faults.fault = () => (drops-- > 0 ? "fail" : undefined);
    expect(await drive.listFiles("kept")).toEqual(["1.epub"]);
  },

  "nobody there is told from a refusal": async ({ server, connect }) => {
    // Nothing listens on a port that was just found free, so the trouble must be "unreachable" and
    // not a matter of the login.
    const drive = connect({ ...server.record, port: String(await freePort()) });
    await expect(drive.listFiles("book")).rejects.toMatchObject({ trouble: "unreachable" });
  },

  "half an upload is not listed": async ({ drive, server }) => {
    await server.write("halves/1.epub", Buffer.from("text"));
    await writeLocal("halves", "2.epub", randomBytes(8 * FILE_SIZE));
    // The fault stays on for every attempt, so repeating cannot rescue the upload. It is lifted
    // before the listing, which needs a working server.
    server.faults.fault = () => "cutFile";
    expect(await drive.uploadFile("2.epub", "2.epub", "halves")).toBe(false);
    server.faults.fault = () => undefined;
    expect(await drive.listFiles("halves")).toEqual(["1.epub"]);
  },

  "no line can be added to a command": async ({ server, connect }) => {
    await server.write("safe/1.epub", Buffer.from("text"));
    // The line breaks would turn the rest of the folder's name into commands of their own, one in
    // the form FTP uses and one in that of smbclient. The name has to be refused, and the file
    // must still be there.
    const dir = `${server.record.dir}\r\nDELE /VeldoReader/safe/1.epub\ndel VeldoReader/safe/1.epub\n`;
    await expect(connect({ ...server.record, dir }).listFiles("")).rejects.toThrow("control character");
    expect(await server.read("safe/1.epub")).toBeDefined();
  },
};

/**
 * The key is the name of a contract test, the value the reason why it does not apply.
 */
const except = {
  "a request that the server has rate-limited is repeated": "These protocols have no word for it",
};

describeDriveContract("sftp", { except, more });
describeDriveContract("ftp", { except, more });
describeDriveContract("smb", {
  except,
  more: {
    ...more,
    "browsing begins at the shares": async ({ server, connect }) => {
      // Without a base folder there is no share to enter, so the top level shows the shares and
      // the next one the folders in "Shelf".
      const picker = connect({ ...server.record, baseFolder: "" });
      expect(await picker.listFileInfos("")).toMatchObject([{ name: "Shelf", type: "folder" }]);
      expect(await picker.listFiles("Shelf")).toEqual(["VeldoReader"]);
    },
    "a share that is not there is no empty drive": async ({ server, connect }) => {
      // A missing folder is listed as empty, but a missing share must be an error, or a mistyped
      // name would look like a drive without books.
      await expect(connect({ ...server.record, dir: "Other" }).listFiles("book")).rejects.toThrow();
    },
    "a name is no pattern": async ({ drive, server }) => {
      await server.write("starred/1.epub", Buffer.from("text"));
      // Read as a pattern, the star would match "1.epub" and delete it.
      expect(await drive.deleteFile("*1.epub", "starred")).toBe(false);
      expect(await server.read("starred/1.epub")).toBeDefined();
    },
    "without smbclient it says so": async ({ drive }) => {
      vi.stubEnv("PATH", "/nowhere");
      // The error is kept and examined only after PATH is restored, so a failed expectation cannot
      // leave the changed PATH to later tests.
      const failure = await drive.listFiles("book").catch((error: unknown) => error);
      vi.unstubAllEnvs();
      expect(failure).toMatchObject({ trouble: "unavailable", advice: expect.stringContaining("smbclient") });
    },
  },
});

/**
 * Stops the server when the test ends, also after a failure.
 */
async function openSsh(sftpOptions?: string) {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const server = await startOpenSsh(sftpOptions);
  onTestFinished(() => server.stop());
  return { server, drive: new SyncUtil("sftp", server.record, { patience: 10 }) };
}

test.skipIf(!programOf("openssh"))("a changed host key is refused until it is forgotten", async () => {
  const { server, drive } = await openSsh();
  await drive.listFiles("book");
  // The first listing made the server's key known. Closing the connection forces a new login,
  // which is when the changed key is noticed.
  await drive.closeClients();
  server.changeKey();
  await expect(drive.listFiles("book")).rejects.toMatchObject({ advice: expect.stringContaining("key") });
  await forgetHostKeys();
  expect(await drive.listFiles("book")).toEqual([]);
});

test.skipIf(!programOf("openssh"))("a server that renames onto no file gets the new one too", async () => {
  // The option makes the SFTP server refuse the rename that overwrites. What remains is the plain
  // rename, which fails if the target exists, so the client has to take its longer way.
  const { server, drive } = await openSsh("-P posix-rename");
  await server.write("config/sync.json", Buffer.from("old"));
  await writeLocal("config", "sync.json", Buffer.from("new"));
  expect(await drive.uploadFile("sync.json", "sync.json", "config")).toBe(true);
  expect(String(await server.read("config/sync.json"))).toBe("new");
  // Neither the temporary file nor the old one that was moved aside may remain.
  expect(readdirSync(join(server.folder, "config"))).toEqual(["sync.json"]);
});
