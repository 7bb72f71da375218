// The one server of the host that other devices reach, for as long as the screen for it is open. It shows the upload
// page, and takes book files and their manifests from those who know the code. Nothing that it took can be read back.

import { existsSync } from "node:fs";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { isIP } from "node:net";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { isSecret } from "./entrance";
import { failureOf, pourAside } from "./files";
import { forBrowsers, listen, portOf } from "./listen";
import { networkAddresses } from "./networkAddresses";
import { HostFailure } from "./paths";
import { answer, serveFile } from "./serveFile";

export interface TransferOptions {
  /** Holds the page, and in `dav/` what arrives. */
  root: string;
  port: number;
  code: string;
  /** Of the files that it takes. */
  extensions: readonly string[];
}

const pages: Record<string, string> = { "/": "index.html", "/texts.json": "texts.json" };
const MOST_GUESSES = 10;
const LARGEST_MANIFEST = 1_000_000;

/** Serves until `stop`, and answers the address for other devices. */
export async function serveTransfers(
  { root, port, code, extensions }: TransferOptions,
  stop: AbortSignal,
): Promise<string> {
  const login = `Basic ${Buffer.from(`veldo:${code}`).toString("base64")}`;
  const guesses = new Map<string | undefined, number>();

  async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method, url = "", headers, socket } = request;
    // A page of the web that sends this from its own origin, or under a name that it has bent towards this computer.
    const isForeign =
      !isIP(headers.host?.replace(/:\d+$/, "") ?? "") ||
      (headers.origin ?? `http://${headers.host}`) !== `http://${headers.host}`;
    if (isForeign) return answer(response, 403, "Not for you");
    response.setHeader("X-Frame-Options", "DENY");
    const page = Object.hasOwn(pages, url) && pages[url];
    if (page && method === "GET") return serveFile(request, response, join(root, page));
    if (!url.startsWith("/dav/") || (method !== "PUT" && method !== "OPTIONS"))
      return answer(response, 404, "Not found");

    const wrong = guesses.get(socket.remoteAddress) ?? 0;
    if (wrong >= MOST_GUESSES) return answer(response, 429, "Too many wrong codes");
    if (!isSecret(headers.authorization, login)) {
      guesses.set(socket.remoteAddress, wrong + 1);
      return answer(response, 401, "Wrong code");
    }
    if (method === "OPTIONS") return answer(response, 200, "");

    const [, name = "", extension = ""] = /^\/dav\/([\w-]{1,64}\.(\w+))$/.exec(url) ?? [];
    const isManifest = extension === "json" && Number(headers["content-length"]) <= LARGEST_MANIFEST;
    if (!isManifest && !extensions.includes(extension)) return answer(response, 415, "Books only");
    const path = join(root, "dav", name);
    if (existsSync(path)) return answer(response, 409, "It is there already");
    await pourAside(path, (file) => pipeline(request, file));
    answer(response, 201, "");
  }

  const [address] = await networkAddresses();
  if (!address) throw new HostFailure("unreachable", "This computer is not connected to a network");
  // A large book takes its time on a weak network.
  const server = createServer({ ...forBrowsers, requestTimeout: 0 }, (request, response) => {
    handle(request, response).catch((error) =>
      answer(response, failureOf(error).code === "full" ? 507 : 500, ""),
    );
  });
  await listen(server, port, "0.0.0.0", true);
  const url = `http://${address}:${portOf(server)}`;
  const close = () => server.close().closeAllConnections();
  if (stop.aborted) close();
  else stop.addEventListener("abort", close);
  return url;
}
