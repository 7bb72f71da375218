// Serves the app's page to this computer's browser, and what a phone's platform would give the app. Every request has
// to come from that page: the right Host and Origin, and the secret that was made at this start.

import { readFile, stat } from "node:fs/promises";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { join, resolve, sep } from "node:path";
import { pipeline } from "node:stream/promises";
import { WebSocketServer } from "ws";
import type { Boot } from "../src/device/host/hostProtocol";
import { isLightPicture, lightCover, lightPage } from "../src/kit/text/pictureHeader";
import { isSecret, newSecret, packBoot, startScript } from "./entrance";
import { failureOf } from "./files";
import { forBrowsers, listen, portOf, TAKEN } from "./listen";
import { passOn, passSocketOn } from "./livePage";
import type { PageChannel } from "./pageChannel";
import type { Paths } from "./paths";
import { answer, serveFile } from "./serveFile";

/** Handles one kind of call: gets its JSON and returns JSON, or writes the response itself. */
export type Service = (input: ServiceInput) => unknown;

export interface ServiceInput {
  // Checked where it is used: paths by `Paths`, addresses by `outside`.
  data: Record<string, unknown>;
  request: IncomingMessage;
  response: ServerResponse;
  /** Aborted when the page has closed the connection. */
  gone: AbortSignal;
}

export interface AppServerParts {
  /** The folder of the built page or, for work on the app, the address of the server that builds it. */
  page: string | URL;
  paths: Paths;
  channel: PageChannel;
  services: Record<string, Service>;
  boot: (isTakingOver: boolean) => Promise<Boot>;
  /** Called with the files that were passed to a second start on the same data folder. */
  open: (paths: string[]) => void;
  onTaken?: () => void;
}

export class AppServer {
  readonly secret = newSecret();
  private readonly server: Server;
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: 256 * 1024 * 1024 });

  constructor(private readonly parts: AppServerParts) {
    // A large backup takes its time to arrive. Without the first limit, Node would also drop its usual one for headers.
    const limits = { requestTimeout: 0, headersTimeout: 60_000 };
    this.server = createServer({ ...forBrowsers, ...limits }, (request, response) => {
      this.handle(request, response).catch((error) => this.fail(response, error));
    });
    this.server.on("upgrade", (request, socket, head) => {
      // Any web page can send requests here: invalid ones must not crash the host.
      const [path, query] = (request.url ?? "").split("?");
      if (parts.page instanceof URL && path !== "/channel" && this.isFromApp(request)) {
        passSocketOn(request, socket, parts.page);
        return;
      }
      const parameters = new URLSearchParams(query);
      const isAllowed = this.isFromApp(request) && isSecret(parameters.get("key"), this.secret);
      if (!isAllowed || path !== "/channel") {
        socket.destroy();
        return;
      }
      this.sockets.handleUpgrade(request, socket, head, (opened) => {
        opened.on("error", () => opened.terminate());
        parts.channel.connect(parameters.get("page") ?? "", opened);
      });
    });
  }

  get origin(): string {
    // Normalised as browsers do it, which leave out the default port.
    return new URL(`http://localhost:${portOf(this.server)}`).origin;
  }

  async start(port: number): Promise<void> {
    this.server.once(TAKEN, () => this.parts.onTaken?.());
    await listen(this.server, port, "127.0.0.1");
  }

  async stop(): Promise<void> {
    for (const socket of this.sockets.clients) socket.terminate();
    this.server.closeAllConnections();
    await new Promise((done) => this.server.close(done));
  }

  private async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = new URL(`http://host${request.url}`);
    if (request.headers.host !== new URL(this.origin).host) {
      // The user has typed 127.0.0.1 instead of localhost.
      if (request.method === "GET" && request.headers.host === `127.0.0.1:${portOf(this.server)}`) {
        response.writeHead(302, { Location: this.origin + url.pathname }).end();
        return;
      }
      return answer(response, 421, "Unknown host");
    }
    if (url.pathname.startsWith("/api/") || url.pathname.startsWith("/files/")) {
      const key = request.headers["x-veldo-key"] ?? url.searchParams.get("key");
      if (!this.isFromApp(request) || !isSecret(key, this.secret))
        return answer(response, 403, "Not for you");
      if (url.pathname.startsWith("/files/")) {
        response.setHeader("Cross-Origin-Resource-Policy", "same-origin");
        // A book or picture opened as a page gets no scripts and not the app's origin.
        response.setHeader("Content-Security-Policy", "sandbox");
        // URLs with a version always refer to the same content.
        if (url.searchParams.has("v"))
          response.setHeader("Cache-Control", "private, max-age=86400, immutable");
        const address = `file:///${url.pathname.slice("/files/".length)}`;
        const path = this.parts.paths.forRead(address);
        const mostPixels = pixelsFor(address, request.headers["sec-fetch-dest"]);
        if (mostPixels && (await isHeavyPicture(path, mostPixels)))
          return answer(response, 422, "Too much work for the app's window");
        return serveFile(request, response, path);
      }
      return this.serve(url, request, response);
    }
    await this.servePage(url, request, response);
  }

  private async serve(url: URL, request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (request.method !== "POST") return answer(response, 405, "Post only");
    const name = url.pathname.slice("/api/".length);
    if (name === "boot") {
      const boot = await this.parts.boot(url.searchParams.has("take"));
      response.writeHead(200, {
        "Content-Type": "text/plain; charset=utf-8",
        "X-Content-Type-Options": "nosniff",
        "Cache-Control": "no-store",
      });
      response.end(packBoot(boot));
      return;
    }
    if (name === "open") {
      this.parts.open(JSON.parse(await readText(request)));
      return reply(response, { isWindowOpen: this.parts.channel.isOpen });
    }
    const service = Object.hasOwn(this.parts.services, name) ? this.parts.services[name] : undefined;
    if (!service) return answer(response, 404, "No such service");
    // A window without the library may read settings, to show its message in the user's language and colours.
    const isSetting = ["store/item", "store/entries", "store/entry"].includes(name);
    if (!isSetting && !this.parts.channel.owns(String(request.headers["x-veldo-page"]))) {
      return answer(response, 409, "The library is open in another window");
    }
    const gone = new AbortController();
    response.on("close", () => gone.abort());
    const inHead = request.headers["x-veldo-data"];
    const text = typeof inHead === "string" ? decodeURIComponent(inHead) : await readText(request);
    const data = text ? JSON.parse(text) : {};
    const result = await service({ data, request, response, gone: gone.signal });
    if (!response.headersSent) reply(response, result ?? null);
    else if (!response.writableEnded) response.end();
  }

  private async servePage(url: URL, request: IncomingMessage, response: ServerResponse): Promise<void> {
    response.setHeader("X-Frame-Options", "DENY");
    response.setHeader("Referrer-Policy", "no-referrer");
    const withStart = (page: string) => page.replace("<head>", () => `<head>${startScript}`);
    if (this.parts.page instanceof URL) return passOn(request, response, this.parts.page, withStart);
    if (request.method !== "GET" && request.method !== "HEAD") return answer(response, 405, "Read only");
    const root = resolve(this.parts.page);
    if (/^\/(_expo\/|assets\/|favicon\.ico$)/.test(url.pathname)) {
      const path = resolve(join(root, decodeURIComponent(url.pathname)));
      if (!path.startsWith(root + sep)) return answer(response, 404, "Not found");
      // These file names contain a hash of the content.
      response.setHeader("Cache-Control", "public, max-age=31536000, immutable");
      response.setHeader("Cross-Origin-Resource-Policy", "same-origin");
      return serveFile(request, response, path);
    }
    const page = await readFile(join(root, "index.html"), "utf8");
    response.setHeader("Content-Type", "text/html; charset=utf-8");
    response.setHeader("Cache-Control", "no-store");
    response.end(withStart(page));
  }

  /** Browsers send the origin of the page that makes a request. */
  private isFromApp(request: IncomingMessage): boolean {
    const { host, origin } = request.headers;
    const site = request.headers["sec-fetch-site"];
    if (host !== new URL(this.origin).host) return false;
    if (origin !== undefined && origin !== this.origin) return false;
    return site === undefined || site === "same-origin";
  }

  private fail(response: ServerResponse, error: unknown): void {
    const { code, message } = failureOf(error);
    if (response.headersSent) {
      response.destroy();
      return;
    }
    // Sent with status 200, because browsers log error statuses to the console, and a missing file is nothing unusual.
    response.setHeader("x-veldo-failure", "yes");
    response.setHeader("Content-Type", "application/json; charset=utf-8");
    response.end(JSON.stringify({ code, message }));
  }
}

/**
 * What the window is about to decode by itself, and has come from a comic, a drive or a backup, is looked at first. A
 * refused picture is drawn anew by `src/device/pictures/drawAnew.ts`, which gets it as any other file.
 */
function pixelsFor(address: string, use: string | string[] | undefined): number | undefined {
  // Older browsers don't tell what they need a file for.
  if (address.startsWith("file:///documents/cover/")) return use === "empty" ? undefined : lightCover;
  const isPage = /^file:\/\/\/(cache\/temp|documents\/background)\//.test(address);
  return use === "image" && isPage ? lightPage : undefined;
}

/** No scan of a page needs as many bytes. */
const mostBytes = 100_000_000;

async function isHeavyPicture(path: string, mostPixels: number): Promise<boolean> {
  const size = await stat(path).then(
    (found) => (found.isFile() ? found.size : 0),
    () => 0,
  );
  if (size === 0) return false;
  return size > mostBytes || !isLightPicture(await readFile(path), mostPixels);
}

function reply(response: ServerResponse, value: unknown): void {
  response.setHeader("Content-Type", "application/json; charset=utf-8");
  response.setHeader("Cache-Control", "no-store");
  response.end(JSON.stringify(value));
}

async function readText(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  return Buffer.concat(chunks).toString("utf8");
}

/** Streams the progress of a long operation as lines of JSON, and its result as the last line. */
export async function withProgress<T>(
  response: ServerResponse,
  run: (report: (progress: unknown) => void) => Promise<T>,
): Promise<void> {
  response.setHeader("Content-Type", "application/x-ndjson");
  let last = 0;
  const report = (progress: unknown) => {
    if (Date.now() - last < 100) return;
    last = Date.now();
    response.write(`${JSON.stringify({ progress })}\n`);
  };
  try {
    const result = await run(report);
    response.end(`${JSON.stringify({ result })}\n`);
  } catch (error) {
    const { code, message } = failureOf(error);
    response.end(`${JSON.stringify({ failure: { code, message } })}\n`);
  }
}

export async function streamReply(
  response: ServerResponse,
  head: unknown,
  body: NodeJS.ReadableStream | null,
): Promise<void> {
  response.setHeader("x-veldo-head", encodeURIComponent(JSON.stringify(head)));
  response.setHeader("Content-Type", "application/octet-stream");
  response.flushHeaders();
  if (body) await pipeline(body, response);
  else response.end();
}
