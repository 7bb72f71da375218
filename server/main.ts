// `npm run server` ends up here: the account server alone, for several devices. It works on the same accounts as the
// one that the app runs for its own computer, and both may run at once.

import { existsSync } from "node:fs";
import { isIPv6 } from "node:net";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { defaultDataFolder } from "../host/defaultDataFolder";
import { hasCode } from "../host/listen";
import { networkAddresses } from "../host/networkAddresses";
import { type AccountServer, DEFAULT_PORT, type ServerOptions, startServer } from "./server";

// What the server makes is its owner's alone.
process.umask(0o077);

const EVERYWHERE = "0.0.0.0";

async function main(): Promise<void> {
  const { values } = parseArgs({
    options: {
      address: { type: "string", default: "127.0.0.1" },
      port: { type: "string", default: String(DEFAULT_PORT) },
      data: { type: "string", default: usualFolder() },
    },
  });
  const { address } = values;
  if (!/^\d+$/.test(values.port)) throw new Error(`"${values.port}" is not a port.`);
  // npm runs scripts in the project's folder; a name on the command line counts from where the person is.
  const folder = resolve(process.env.INIT_CWD ?? process.cwd(), values.data);
  let server: AccountServer | undefined;
  const end = (code: number) => Promise.resolve(server?.stop()).finally(() => process.exit(code));
  const onTaken = () => {
    console.error("The server has ended: another user of this computer now gets what browsers send to it.");
    void end(1);
  };
  server = await startBesideApp({ folder, address, port: Number(values.port), onTaken }).catch((error) => {
    // Windows reserves ports for other programs, and each system some for itself.
    if (!hasCode(error, "EACCES") || error.syscall !== "listen") throw error;
    throw new Error(`This system does not allow port ${values.port}. Choose another with --port.`);
  });
  const reachable = address === EVERYWHERE ? await networkAddresses() : [address];
  for (const each of reachable) {
    console.log(`The account server runs at http://${isIPv6(each) ? `[${each}]` : each}:${server.port}`);
  }
  console.log(`Its data and settings lie in ${folder}`);
  for (const signal of ["SIGINT", "SIGTERM"] as const) {
    process.once(signal, () => end(0));
  }
}

/** Earlier versions had a folder of their own. */
function usualFolder(): string {
  const earlier = join(homedir(), ".veldo-server");
  return existsSync(earlier) ? earlier : join(defaultDataFolder(), "server");
}

/** While the app is open, its own server holds this port for this computer: the network is left, and is enough. */
async function startBesideApp(options: ServerOptions): Promise<AccountServer> {
  const { address, port } = options;
  const attempts = address === EVERYWHERE ? [address, await networkAddresses()] : [address];
  for (const each of attempts) {
    try {
      return await startServer({ ...options, address: each });
    } catch (error) {
      if (!hasCode(error, "EADDRINUSE")) throw error;
    }
  }
  const hint = address === EVERYWHERE ? "" : `. For other devices, add --address ${EVERYWHERE}`;
  throw new Error(
    `Port ${port} is taken. An open Veldo Reader runs a server there for this computer alone${hint}.`,
  );
}

main().catch((error) => {
  console.error(error instanceof Error ? error.message : error);
  console.error("The server has not started. Known are --address ADDRESS, --port N and --data DIR.");
  process.exitCode = 1;
});
