// `npm start` ends up here: reads the command line, starts the host and opens the browser.

import { spawn } from "node:child_process";
import { existsSync, readFileSync, statSync } from "node:fs";
import { homedir, platform } from "node:os";
import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import {
  type AccountServer,
  DEFAULT_PORT as SERVER_PORT,
  type ServerOptions,
  startServer,
} from "../server/server";
import { DataFolderInUse } from "./dataStore";
import { defaultDataFolder } from "./defaultDataFolder";
import { entranceOf, writeDoor } from "./entrance";
import { failureOf } from "./files";
import { type Host, startHost } from "./host";
import { replaceFile } from "./replaceFile";

// What the host makes is its owner's alone.
const usualMask = process.umask(0o077);

const USAGE = "Known are --port N, --data DIR, --server URL, --no-open, and the names of book files.";

/** In place of a server's address: the one that the app starts itself. */
const OWN_SERVER = "own";

async function main(): Promise<void> {
  const { values, positionals } = readCommandLine();
  // A new one at each start. At one that is known, a stranger could have left a page in the browser while the app was off.
  const port = values.port === undefined ? 0 : Number(values.port || Number.NaN);
  if (!Number.isInteger(port) || port < 0 || port > 65535) return stop(`"${values.port}" is not a port.`);
  // npm runs scripts in the project's folder; names on the command line count from where the person is.
  const from = process.env.INIT_CWD ?? process.cwd();
  const dataFolder = values.data ? resolve(from, values.data) : defaultDataFolder();
  // On Windows the shells leave "~" to the programs.
  const files = positionals.map((file) =>
    resolve(
      from,
      file.replace(/^~(?=[\\/])/, () => homedir()),
    ),
  );
  const missing = files.find((file) => !statSync(file, { throwIfNoEntry: false })?.isFile());
  if (missing) return stop(`There is no file ${missing}.`);

  const givenServer = values.server?.replace(/\/+$/, "");
  const isServer = givenServer === undefined || givenServer === OWN_SERVER || isWebAddress(givenServer);
  if (!isServer) {
    return stop(`"${values.server}" is not a server's address, such as http://192.168.1.5:${SERVER_PORT}.`);
  }
  let host: Host | undefined;
  let ownServer: AccountServer | undefined;
  let isStopping = false;
  const end = (code: number) => {
    if (isStopping) return;
    isStopping = true;
    Promise.allSettled([host?.stop(), ownServer?.stop()]).finally(() => process.exit(code));
  };
  const onTaken = () => {
    console.error(
      "Veldo Reader has ended: another user of this computer now gets what the browser sends to this address. Start it again for a new one.",
    );
    end(1);
  };
  const accountServer = async () => {
    const chosen = chooseServer(dataFolder, givenServer);
    if (chosen !== OWN_SERVER) return chosen;
    const options = { port: values.port === "0" ? 0 : SERVER_PORT, appOrigin: () => host?.origin, onTaken };
    ownServer = await startOwnServer(join(dataFolder, "server"), options);
    return ownServer && `http://127.0.0.1:${ownServer.port}`;
  };

  const project = resolve(__dirname, "..");
  const options = {
    dataFolder,
    page: isWebAddress(values.page ?? "")
      ? new URL(values.page ?? "")
      : (values.page ?? join(project, "dist")),
    assetFolder: join(project, "assets"),
    port,
    accountServer,
    onTaken,
  };
  try {
    host = await startHost(options);
  } catch (error) {
    await ownServer?.stop();
    if (error instanceof DataFolderInUse) return handOver(dataFolder, files, !values["no-open"]);
    return stop(explain(error, port, dataFolder));
  }
  host.open(files);
  invite(host.entrance, !values["no-open"]);

  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => end(0));
}

const isWebAddress = (text: string): boolean => /^https?:\/\//.test(text) && URL.canParse(text);

/** A server that was named once holds for later starts: with another one the user would be signed out. */
function chooseServer(dataFolder: string, given: string | undefined): string {
  const path = join(dataFolder, "account-server.txt");
  if (given) replaceFile(path, given);
  const known = given ?? (existsSync(path) ? readFileSync(path, "utf8") : "");
  return isWebAddress(known) ? known : OWN_SERVER;
}

/** Books can be read without it. Its usual port is the one that sign-in providers are told to return to. */
async function startOwnServer(
  folder: string,
  options: Pick<ServerOptions, "port" | "appOrigin" | "onTaken">,
): Promise<AccountServer | undefined> {
  try {
    return await startServer({ folder, address: "127.0.0.1", orAnotherPort: true, ...options });
  } catch (error) {
    console.error(`The account server has not started: ${error instanceof Error ? error.message : error}`);
    return undefined;
  }
}

function readCommandLine() {
  try {
    return parseArgs({
      allowPositionals: true,
      options: {
        port: { type: "string" },
        data: { type: "string" },
        server: { type: "string" },
        "no-open": { type: "boolean" },
        // For work on the app: another build of it than the usual one.
        page: { type: "string" },
      },
    });
  } catch (error) {
    // Only what is wrong; how to name a file that begins with a hyphen is another matter.
    const [problem] = String(error instanceof Error ? error.message : error).split(". ");
    stop(`${problem}. ${USAGE}`);
    return process.exit();
  }
}

/** The folder belongs to a running app: it gets the files, and its window comes to the front. */
async function handOver(dataFolder: string, files: string[], isOpening: boolean): Promise<void> {
  try {
    const { origin, key } = JSON.parse(readFileSync(join(dataFolder, "running.json"), "utf8"));
    const headers = { "x-veldo-key": key };
    const reply = await fetch(`${origin}/api/open`, { method: "POST", headers, body: JSON.stringify(files) });
    const { isWindowOpen } = await reply.json();
    invite(entranceOf(origin, key), isOpening && !isWindowOpen);
  } catch {
    stop(`Another program uses the data folder ${dataFolder}.`);
  }
}

function explain(error: unknown, port: number, dataFolder: string): string {
  const code = error instanceof Error && "code" in error ? error.code : "";
  if (code === "EADDRINUSE") return `Port ${port} is taken. Choose another with --port, or leave it out.`;
  if (code === "EACCES" && error instanceof Error && "syscall" in error && error.syscall === "listen") {
    return `This system does not allow port ${port}. Choose another with --port.`;
  }
  const isFile = code === "EEXIST" || code === "ENOTDIR";
  const reason = isFile ? "There is a file in its place" : failureOf(error).message;
  return `The data folder ${dataFolder} cannot be used: ${reason}`;
}

function invite(entrance: string, isOpening: boolean): void {
  console.log(`Veldo Reader runs at ${entrance}`);
  const isDesktop = platform() !== "linux" || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
  if (!isOpening || !isDesktop || process.env.CI) return;
  try {
    openInBrowser(writeDoor(entrance));
  } catch {
    // On a full disk the printed address is enough.
  }
}

function openInBrowser(address: string): void {
  const [command, ...rest] =
    platform() === "darwin"
      ? ["open", address]
      : platform() === "win32"
        ? ["cmd", "/c", "start", "", address]
        : ["xdg-open", address];
  const own = process.umask(usualMask);
  const child = spawn(command, rest, { stdio: "ignore", detached: true, windowsHide: true });
  process.umask(own);
  // Without a browser the printed address is enough.
  child.on("error", () => {});
  child.unref();
}

function stop(message: string): void {
  console.error(message);
  process.exitCode = 1;
}

void main();
