/*
 * Checks on real ports that a server holds both loopback addresses or neither, and what happens
 * when one of them is taken, shared or appears late. The servers made through `keep` land in one
 * list, which is emptied after each test together with the mocks. An address that comes late is
 * played twice: by a patched `listen` in this process, and by a program in a network of its own.
 * Tests that need IPv6 or such a network are left out where the computer lacks it.
 */
import { spawnSync } from "node:child_process";
import { once } from "node:events";
import { createServer as createHttpServer } from "node:http";
import { createServer, Server } from "node:net";
import { join } from "node:path";
import { build } from "esbuild";
import { afterEach, expect, it, vi } from "vitest";
import { freePort } from "../test/servers/realServer";
import { hasIPv6 } from "../test/testHost";
import { listen, portOf } from "./listen";
import { networkAddresses } from "./networkAddresses";

const opened: Server[] = [];
const keep = <Kind extends Server>(server: Kind): Kind => {
  opened.push(server);
  return server;
};
afterEach(() => {
  // `splice(0)` empties the list while handing it over, so no server is carried into the next
  // test. One that a test has closed already may be closed again: without a callback, nobody is
  // told of an error.
  for (const server of opened.splice(0)) server.close();
  vi.restoreAllMocks();
});

/** Of another user of this computer, who has been there first. */
async function stranger(address: string, port = 0): Promise<Server> {
  const server = keep(createServer((socket) => socket.end("HTTP/1.1 200 OK\r\n\r\nstranger")));
  await once(server.listen({ host: address, port, ipv6Only: true }), "listening");
  return server;
}

const ownServer = () => keep(createHttpServer((_request, response) => response.end("own")));

it.runIf(hasIPv6).each(["::1", "::", "127.0.0.1"])(
  "leaves a port on which a stranger listens at %s",
  async (address) => {
    const port = portOf(await stranger(address));
    await expect(listen(ownServer(), port, "127.0.0.1")).rejects.toMatchObject({ code: "EADDRINUSE" });
    const server = ownServer();
    // The taken port is still tried first, and only then up to 100 random ones.
    await listen(server, port, "127.0.0.1", true);
    expect(portOf(server)).not.toBe(port);
  },
);

it.runIf(hasIPv6).each(["127.0.0.1", "0.0.0.0", "::1", "localhost"])(
  "holds all that is called localhost when it listens at %s, and gives all of it back",
  async (address) => {
    const [server, port] = [ownServer(), await freePort()];
    await listen(server, port, address);
    for (const name of ["127.0.0.1", "[::1]"])
      expect(await (await fetch(`http://${name}:${port}`)).text()).toBe("own");
    for (const name of ["127.0.0.1", "::1"])
      await expect(stranger(name, port)).rejects.toMatchObject({ code: "EADDRINUSE" });
    // `fetch` keeps its connections open for reuse, and `close` would wait for them.
    server.closeAllConnections();
    // `listen` has put its own handler on "close" before `done` is added, so the server at the
    // twin address is closed by the time this resolves.
    await new Promise((done) => server.close(done));
    await stranger("::1", port);
    await stranger("127.0.0.1", port);
  },
);

it("takes the network's addresses of a port whose inner ones are taken", async () => {
  const [address] = await networkAddresses();
  // A computer without a network has nothing to check here.
  if (!address) return;
  const app = ownServer();
  await listen(app, await freePort(), "127.0.0.1");
  const port = portOf(app);
  const server = keep(createHttpServer((_request, response) => response.end("shared")));
  await expect(listen(server, port, "0.0.0.0")).rejects.toMatchObject({ code: "EADDRINUSE" });
  await listen(server, port, await networkAddresses());
  const texts = [address, "127.0.0.1"].map(async (name) => (await fetch(`http://${name}:${port}`)).text());
  expect(await Promise.all(texts)).toEqual(["shared", "own"]);
});

/** A system that gets IPv6 when `isMissing` ends. */
function withoutIPv6() {
  // Taken before the spy is in place; otherwise the mock would call itself.
  const { listen: really } = Server.prototype;
  const system = { isMissing: true };
  vi.spyOn(Server.prototype, "listen").mockImplementation(function (this: Server, ...given) {
    const [options] = given;
    const host = typeof options === "object" && options && "host" in options ? options.host : undefined;
    // Only hosts with a colon, thus IPv6 ones, fail. The others reach the real method with the
    // same `this`.
    if (!system.isMissing || !host?.includes(":")) return Reflect.apply(really, this, given);
    const error = Object.assign(new Error("No such address"), { code: "EAFNOSUPPORT" });
    // Comes after `listen` has returned, as a real failure does.
    process.nextTick(() => this.emit("error", error));
    return this;
  });
  return system;
}

it.runIf(hasIPv6)("takes the other address as soon as the computer has it", async () => {
  const system = withoutIPv6();
  const server = ownServer();
  await listen(server, 0, "127.0.0.1");
  const ask = () => fetch(`http://[::1]:${portOf(server)}`).then((reply) => reply.text());
  await expect(ask()).rejects.toThrow();
  system.isMissing = false;
  // The missing address is tried again every 100 ms, so the first questions may still fail. They
  // count as an empty text and the poll goes on.
  await expect.poll(() => ask().catch(() => "")).toBe("own");
});

/** Linux lets even ordinary users have a network of their own, unless it is told otherwise. */
const inNetwork = (command: string, input = "") =>
  spawnSync("unshare", ["-rn", "sh", "-c", `ip link set lo up && ${command}`], { input, encoding: "utf8" });
/**
 * Needs both the right to make such a network and a writable IPv6 switch inside it; either one
 * missing skips the test below.
 */
const hasNetworks = inNetwork("test -w /proc/sys/net/ipv6/conf/all/disable_ipv6").status === 0;

it.runIf(hasNetworks)("is there before any stranger when the computer gets the other address", async () => {
  const entryPoints = [join(import.meta.dirname, "../test/lateAddress.ts")];
  const { outputFiles } = await build({ entryPoints, bundle: true, platform: "node", write: false });
  // The bundle never touches the disk: `-` makes Node read the program from its standard input.
  expect(inNetwork(`'${process.execPath}' -`, outputFiles[0]?.text).stdout).toBe("own\nown\n");
});
