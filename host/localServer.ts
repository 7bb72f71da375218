// The server that the app's web views load their pages, books and fonts from. It answers reads only: the app writes
// through its file layer, and nobody else has anything to write here. Pages that it serves into the app's frames get
// the bridge that a phone's web view offers: a message channel to the app, and scripts injected by it.

import { readFile, realpath } from "node:fs/promises";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { dirname, extname, join, sep } from "node:path";
import { isSecret, newSecret } from "./entrance";
import { forBrowsers, listen, portOf } from "./listen";
import { HostFailure } from "./paths";
import { answer, contentType, serveFile } from "./serveFile";

export interface LocalServerOptions {
  /** The folder that it serves. */
  root: string;
  /** Origin of the app's window, the only one that may show these pages in a frame. */
  appOrigin: string;
}

export class LocalServer {
  private server: Server | null = null;
  /** Begins every path: other users of the computer can reach the port. */
  private readonly secret = newSecret();

  /** Files from outside its folder that it serves as `lent/INDEX`. */
  private readonly lent: string[] = [];

  /** Starts at a new port and answers its address. */
  async start(options: LocalServerOptions): Promise<string> {
    await this.stop();
    const server = createServer(forBrowsers, (request, response) => {
      this.handle(request, response, options).catch(() => response.destroy());
    });
    await listen(server, 0, "127.0.0.1");
    this.server = server;
    return this.addressOf(server);
  }

  private addressOf(server: Server): string {
    return `http://127.0.0.1:${portOf(server)}/${this.secret}`;
  }

  /** Serves a file where it lies: the copy of a large book would take longer than its first page. */
  async lend(path: string): Promise<{ server: string; url: string }> {
    const real = await realpath(path);
    if (!this.server) throw new HostFailure("other", "The local server does not run");
    if (!this.lent.includes(real)) this.lent.push(real);
    const server = this.addressOf(this.server);
    return { server, url: `${server}/lent/${this.lent.indexOf(real)}` };
  }

  /** Whether an address of this computer has its port and lacks its secret. */
  refuses(url: URL): boolean {
    return (
      !!this.server &&
      url.port === String(portOf(this.server)) &&
      !isSecret(url.pathname.split("/")[1], this.secret)
    );
  }

  async stop(): Promise<void> {
    const server = this.server;
    this.server = null;
    if (!server) return;
    server.closeAllConnections();
    await new Promise((done) => server.close(done));
  }

  private async handle(
    request: IncomingMessage,
    response: ServerResponse,
    options: LocalServerOptions,
  ): Promise<void> {
    const origin = `127.0.0.1:${request.socket.localPort}`;
    if (request.headers.host !== origin) return answer(response, 421, "Unknown host");
    if (request.method !== "GET" && request.method !== "HEAD") return answer(response, 405, "Read only");
    const isFrame = request.headers["sec-fetch-dest"] === "iframe";
    const site = request.headers["sec-fetch-site"] ?? "none";
    // Another site or port may not look at a staged book, not even as a picture.
    if (!isFrame && site !== "same-origin" && site !== "none") return answer(response, 403, "Not for you");
    const [, secret, ...rest] = new URL(request.url ?? "/", "http://host").pathname.split("/");
    if (!isSecret(secret, this.secret)) return answer(response, 403, "Not for you");
    const root = await realpath(options.root);
    const path =
      rest[0] === "lent" ? this.lent[Number(rest[1])] : await pathBelow(root, `/${rest.join("/")}`);
    if (!path) return answer(response, 404, "Not found");
    // The app's own pages stand side by side at the top. All below is data, such as staged books: opened as a page, it
    // has no scripts and no origin.
    const isOwnPage = dirname(path) === root;
    // Without an origin a worker could fetch neither its decoders nor its book.
    const isOwnWorker = dirname(path) === join(root, "workers");
    const policy = `frame-ancestors ${options.appOrigin} http://${origin}${isOwnPage || isOwnWorker ? "" : "; sandbox"}`;
    response.setHeader("Content-Security-Policy", policy);
    response.setHeader("Cross-Origin-Resource-Policy", "same-origin");
    response.setHeader("Referrer-Policy", "no-referrer");
    response.setHeader("Cache-Control", "no-store");
    if (isFrame && isOwnPage && extname(path) === ".html") {
      const page = await readFile(path, "utf8").catch(() => null);
      if (page === null) return answer(response, 404, "Not found");
      response.setHeader("Content-Type", contentType(path));
      response.end(addBridge(page, options.appOrigin));
      return;
    }
    await serveFile(request, response, path);
  }
}

/** Null for what is no file of this folder, also by a link. */
async function pathBelow(root: string, pathname: string): Promise<string | null> {
  try {
    const asked = decodeURIComponent(pathname.endsWith("/") ? `${pathname}index.html` : pathname);
    const path = await realpath(join(root, asked));
    return path.startsWith(root + sep) ? path : null;
  } catch {
    return null;
  }
}

/** What a page finds in the web view of a phone, made of messages between the frame and the app's window. */
function addBridge(page: string, appOrigin: string): string {
  const script = `(() => {
    const app = ${JSON.stringify(appOrigin)};
    const send = (message) => parent.postMessage(message, app);
    window.ReactNativeWebView = { postMessage: (text) => send({ veldoMessage: String(text) }) };
    addEventListener("message", (event) => {
      if (event.source !== parent || event.origin !== app) return;
      if (typeof event.data?.veldoScript === "string") (0, eval)(event.data.veldoScript);
    });
    addEventListener("dragover", (event) => {
      if (event.dataTransfer?.types.includes("Files")) send({ veldoDrag: true });
    });
    addEventListener("keydown", (event) => {
      const typing = event.target.closest?.("input, textarea, select, [contenteditable]");
      if (typing || event.ctrlKey || event.altKey || event.metaKey) return;
      send({ veldoKey: event.key, shift: event.shiftKey, handled: event.defaultPrevented });
      // What the app does for these keys takes the place of the browser's own scrolling.
      if (/^( |Arrow|Page|Home|End)/.test(event.key)) event.preventDefault();
    });
  })();`;
  const tag = `<script>${script.replaceAll("</", "<\\/")}</script>`;
  return /<head[^>]*>/i.test(page) ? page.replace(/<head[^>]*>/i, (head) => head + tag) : tag + page;
}
