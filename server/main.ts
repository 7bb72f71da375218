// `npm run server` ends up here: the account server alone, for several devices.

import { isIPv6 } from "node:net";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { DEFAULT_PORT, startServer } from "./server";

async function main(): Promise<void> {
  const { values } = parseArgs({
    options: {
      address: { type: "string", default: "127.0.0.1" },
      port: { type: "string", default: String(DEFAULT_PORT) },
      data: { type: "string", default: join(homedir(), ".veldo-server") },
    },
  });
  const { address } = values;
  if (!/^\d+$/.test(values.port)) throw new Error(`"${values.port}" is not a port.`);
  // npm runs scripts in the project's folder; a name on the command line counts from where the person is.
  const folder = resolve(process.env.INIT_CWD ?? process.cwd(), values.data);
  const server = await startServer({ folder, address, port: Number(values.port) });
  console.log(
    `The account server runs at http://${isIPv6(address) ? `[${address}]` : address}:${server.port}`,
  );
  console.log(`Its data and settings lie in ${folder}`);
  for (const signal of ["SIGINT", "SIGTERM"] as const) {
    process.once(signal, () => server.stop().finally(() => process.exit(0)));
  }
}

main().catch((error) => {
  console.error(error instanceof Error ? error.message : error);
  console.error("The server has not started. Known are --address ADDRESS, --port N and --data DIR.");
  process.exitCode = 1;
});
