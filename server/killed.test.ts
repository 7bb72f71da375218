// The server is killed after each write of each kind of request that writes. Started again, it holds all of the
// request or nothing of it, the request can be made again, and the account's devices are still signed in.

import { fork } from "node:child_process";
import { once } from "node:events";
import { cpSync, rmSync } from "node:fs";
import { join } from "node:path";
import { build } from "esbuild";
import { afterAll, beforeAll, expect, it } from "vitest";
import { nodes } from "../scripts/secondNode.mjs";
import { startTestServer, TestDevice } from "../test/account/testServer";
import { temporaryFolder } from "../test/testHost";
import { Database } from "./base/database";

const project = join(import.meta.dirname, "..");
// Beside the usual build, where it finds the same packages.
const program = join(project, "build", `test-dying-${process.pid}.js`);

// The child process runs plain JavaScript, so the server is bundled once for all cases.
beforeAll(async () => {
  const entryPoints = [join(project, "test/account/dyingServer.ts")];
  await build({ entryPoints, bundle: true, platform: "node", external: ["libsql"], outfile: program });
});
afterAll(() => rmSync(program));

const ann = "ann@example.org";
const source = { default_sync_option: "webdav", default_sync_token: "token" };

/** By path: the body, which may need something done first. */
const requests: Record<string, (phone: TestDevice) => Promise<unknown> | unknown> = {
  "public/user/send_email_code": () => ({ email: ann }),
  "public/user/login_register": async (phone) => ({
    ...(await phone.proofOf("new@example.org")),
    device_uuid: "new",
  }),
  "public/user/refresh_token": (phone) => ({ refresh_token: phone.refreshToken }),
  "member/user/remove_devices": () => ({ device_uuids: ["old 1", "old 2"] }),
  "member/user/add_login"(phone) {
    // The phone has signed in with this login already. It goes first, so that the request has one
    // to add.
    change("DELETE FROM logins");
    return phone.proofOf(ann);
  },
  "member/user/remove_login"() {
    // A second login, copied from the first, so that the account keeps one after the removal.
    change("INSERT INTO logins SELECT 'google', '1', '', account FROM logins");
    return { provider: "google" };
  },
  "member/user/update_config": () => ({ is_enable_veldo_sync: "no" }),
  "member/user/delete_account": (phone) => phone.proofOf(ann),
  "pro/thirdparty/update_sync_data": () => ({ sync: "{ }", notes: "[2, 3]", books: "[4]" }),
};

/**
 * Set anew by each case, and read by `change` when a request prepares its body.
 */
let folder = "";

function change(sql: string): void {
  const db = new Database(folder);
  db.run(sql);
  db.close();
}

/** Everything that is stored, without random values. */
function contentOf(folder: string): unknown {
  // Sealed texts are compared by length. The request's texts therefore differ in length from the
  // first ones: "{ }" from "{}", and "[2, 3]" from "[1]".
  const db = new Database(folder);
  const counted = ["logins", "closed_logins", "devices", "grants", "email_codes"];
  const content = [
    ...counted.map((table) => db.all(`SELECT count(*) AS ${table} FROM ${table}`)),
    db.all("SELECT sum(count) FROM counts"),
    db.all("SELECT is_syncing, sync_option FROM accounts ORDER BY 1"),
    db.all("SELECT type, length(sealed) FROM sync_data ORDER BY 1"),
  ];
  db.close();
  return content;
}

// Each round gives a fresh copy of the prepared folder to a child that may make one write more
// than the last. Rounds go on until a reply comes through, which shows that the request has fewer
// writes than that.
it.each(Object.entries(requests))("survives being killed in %s", async (path, bodyOf) => {
  folder = temporaryFolder();
  const first = await startTestServer(undefined, folder);
  const phone = await new TestDevice(first).signIn(ann);
  for (const id of ["old 1", "old 2"]) await new TestDevice(first, id).signIn(ann);
  await phone.post("member/user/update_config", { is_enable_veldo_sync: "yes", ...source });
  await phone.post("pro/thirdparty/update_sync_data", { sync: "{}", notes: "[1]" });
  const body = await bodyOf(phone);
  // Stopped before the folder is read and copied, so that nothing changes it meanwhile.
  await first.stop();
  const before = contentOf(folder);

  const outcomes: unknown[] = [];
  for (let writes = 1; ; writes++) {
    const copy = temporaryFolder();
    cpSync(folder, copy, { recursive: true });
    // Without the empty `execArgv`, the child would inherit the flags of the test runner. Rounds
    // take turns among the Node programs in `nodes`.
    const child = fork(program, [copy], { execArgv: [], execPath: nodes[writes % nodes.length] });
    // Listened for from the start, since the child may exit before the kill below.
    const ended = once(child, "exit");
    // The child's first message is its port. It is then told the number of writes, and the request
    // waits for its second message.
    const [port] = await once(child, "message");
    child.send(writes);
    await once(child, "message");
    phone.server = { url: `http://127.0.0.1:${port}`, printed: [] };
    const reply = await phone
      .send(path, body)
      .then((reply) => reply.json())
      .catch(() => null);
    // Killed after a reply too: what has been answered must already be stored.
    child.kill("SIGKILL");
    await ended;
    const content = contentOf(copy);
    if (reply) {
      expect(reply.code).toBe(200);
      expect(content).not.toEqual(before);
      // Of the killed rounds, all but the last must have left nothing, and the last everything:
      // three of them read before, before, content. It had made its final write but not replied.
      expect(outcomes).toEqual([...outcomes.slice(1).map(() => before), content]);
      return;
    }
    outcomes.push(content);

    const again = await startTestServer(undefined, copy);
    phone.server = again;
    const isUndone = JSON.stringify(content) === JSON.stringify(before);
    const renewal = await (
      await phone.send("public/user/refresh_token", { refresh_token: phone.refreshToken })
    ).json();
    // The old refresh token must still work even when its renewal was stored and the reply lost.
    // Only a completed deletion ends it.
    expect(renewal.code).toBe(isUndone || !path.endsWith("delete_account") ? 200 : 401);
    // Repeated only when nothing was stored; a completed request may have nothing left to act on.
    if (isUndone) expect((await (await phone.send(path, body)).json()).code).toBe(200);
    await again.stop();
  }
});
