// The account server under 100 devices that renew their tokens and exchange sync data without a pause, beside a
// handler that does nothing with the same requests. Both run in processes of their own.

import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { Agent, request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { json } from "node:stream/consumers";

const DEVICES = 100;
/**
 * Devices 0 to 3 sign in as reader0, 4 to 7 as reader1, and so on: 100 devices make 25 accounts.
 */
const DEVICES_OF_ACCOUNT = 4;
const SECONDS = 5;

/**
 * Already text, so `post` wraps it a second time and it travels as one string in the field
 * `notes`. About 20,000 characters.
 */
const notes = JSON.stringify(Array.from({ length: 100 }, (_, key) => ({ key, text: "word ".repeat(36) })));

/**
 * Prints its address as its first line, where `underLoad` looks for it. The body must be drained
 * with `resume`, or "end" never comes.
 */
const emptyHandler = `require("node:http")
  .createServer((request, response) => request.resume().on("end", () => response.end('{"code":200}')))
  .listen(0, "127.0.0.1", function () { console.log("http://127.0.0.1:" + this.address().port); });`;

export async function measureAccountServer() {
  const folder = mkdtempSync(join(tmpdir(), "veldo-bench-"));
  try {
    // Port 0 lets the system pick a free one. The empty handler starts after this server has
    // exited, so the two never compete for the processor.
    const real = await underLoad(["build/server.js", "--port", "0", "--data", folder], signIn);
    const empty = await underLoad(["-e", emptyHandler], (post) => post("", {}));
    const figure = ({ rate, slowest }) =>
      `${Math.round(rate)} requests a second, slowest 1 %: ${Math.round(slowest)} ms`;
    return [
      {
        name: `${DEVICES} devices renew, send and fetch ${Math.round(notes.length / 1000)} kB of notes`,
        figure: figure(real),
      },
      { name: "the same requests to an empty handler", figure: figure(empty) },
    ];
  } finally {
    // `underLoad` returns after its process has exited, so nothing writes here any more.
    rmSync(folder, { recursive: true, force: true });
  }
}

/**
 * Reads the code from what the server prints. Devices must therefore sign in one after another:
 * two at once could take each other's codes.
 */
async function signIn(post, number, nextLine) {
  const email = `reader${Math.floor(number / DEVICES_OF_ACCOUNT)}@example.org`;
  await post("public/user/send_email_code", { email });
  const [, code] = await nextLine(/code for .*: (\d+)/);
  await post("public/user/login_register", {
    provider: "email",
    code: `${email}#${code}`,
    device_uuid: `${number}`,
  });
}

async function underLoad(program, prepareDevice) {
  const child = spawn(process.execPath, program, { stdio: ["ignore", "pipe", "inherit"] });
  // Listens from the start, so that an exit before the `finally` block is not missed and waited
  // for forever.
  const ended = once(child, "exit");
  const lines = createInterface(child.stdout)[Symbol.asyncIterator]();
  // Lines that do not match are used up, so callers must ask in the order of printing.
  const nextLine = async (pattern) => {
    const { done, value } = await lines.next();
    if (done) throw new Error("The server has ended");
    return pattern.exec(value) ?? nextLine(pattern);
  };
  try {
    const [url] = await nextLine(/http:\S+/);
    const devices = Array.from({ length: DEVICES }, () => deviceAt(url));
    for (const [number, { post }] of devices.entries()) await prepareDevice(post, number, nextLine);

    const times = [];
    const start = performance.now();
    // A device waits for each reply before it sends again, so at most 100 requests are under way.
    // The clock is checked once per three requests; the last ones end after the five seconds,
    // which is why the rate divides by the time really taken.
    const work = async ({ post, tokens }) => {
      const timed = async (path, body) => {
        const before = performance.now();
        await post(path, body);
        times.push(performance.now() - before);
      };
      while (performance.now() - start < SECONDS * 1000) {
        await timed("public/user/refresh_token", { refresh_token: tokens.refresh_token });
        await timed("pro/thirdparty/update_sync_data", { sync: "{}", notes });
        await timed("pro/thirdparty/get_sync_data_by_type", { type: "notes" });
      }
    };
    await Promise.all(devices.map(work));
    const rate = times.length / ((performance.now() - start) / 1000);
    // Of 10,000 sorted times this takes the one at 9,900, where the slowest hundred begin.
    return { rate, slowest: times.sort((a, b) => a - b)[Math.floor(times.length * 0.99)] };
  } finally {
    child.kill();
    await ended;
  }
}

/** Keeps its connection alive. The login opens it, before the measurement starts. */
function deviceAt(url) {
  // An agent for each device gives it a connection that no other device uses.
  const agent = new Agent({ keepAlive: true });
  const tokens = { access_token: "", refresh_token: "" };
  async function post(path, body) {
    const headers = { authorization: `Bearer ${tokens.access_token}` };
    const sending = request(`${url}/api/v1/${path}`, { method: "POST", agent, headers }).end(
      JSON.stringify(body),
    );
    const [reply] = await once(sending, "response");
    // Reads the reply to its end, which frees the connection for the next request.
    const { code, msg, data } = await json(reply);
    if (code !== 200) throw new Error(`${path}: ${code} ${msg}`);
    // Changes the object that `work` also holds, so the next round sends the new token. Replies
    // without tokens leave it alone.
    if (data?.access_token) Object.assign(tokens, data);
  }
  return { post, tokens };
}
