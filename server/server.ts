// One account server on one folder.

import { once } from "node:events";
import { mkdirSync } from "node:fs";
import { createServer } from "node:http";
import { join } from "node:path";
import { getRequestListener } from "@hono/node-server";
import { type Context, Hono } from "hono";
import { html } from "hono/html";
import { forBrowsers, listen, portOf, TAKEN } from "../host/listen";
import { accountRoutes } from "./accounts/accountRoutes";
import { answerWith, Refusal, type ServerEnv, streamWith } from "./base/api";
import { Database } from "./base/database";
import { ServerKey } from "./base/keys";
import { LargeTurns } from "./base/largeTurns";
import { makeMailer } from "./base/mail";
import type { Parts } from "./base/parts";
import { readSettings } from "./base/settings";
import { driveRoutes } from "./drives/driveRoutes";
import { syncRoutes } from "./drives/syncRoutes";
import { fileRoutes } from "./reader/fileRoutes";
import { languageRoutes, languageStreams } from "./reader/languageRoutes";
import { sendPage } from "./site/page";
import { site } from "./site/site";

export const DEFAULT_PORT = 3451;

export interface ServerOptions {
  folder: string;
  /** Where to listen. */
  address: string | readonly string[];
  port: number;
  /** When that one is taken, any free port will do. */
  orAnotherPort?: boolean;
  appOrigin?: Parts["appOrigin"];
  /** Called when another user of the computer gets what browsers send to this server. */
  onTaken?: () => void;
  print?: (line: string) => void;
  /** Milliseconds. */
  clock?: () => number;
}

export interface AccountServer {
  port: number;
  stop: () => Promise<void>;
}

export async function startServer(options: ServerOptions): Promise<AccountServer> {
  const { folder, appOrigin, print = console.log, clock = Date.now } = options;
  mkdirSync(join(folder, "files"), { recursive: true, mode: 0o700 });
  const settings = readSettings(folder);
  const db = new Database(folder);
  try {
    const key = new ServerKey(folder, !db.get("SELECT 1 FROM accounts"));
    const now = () => Math.floor(clock() / 1000);
    const mailer = makeMailer(settings, print);
    const turns = new LargeTurns();
    const app = makeApp({ folder, settings, db, key, turns, appOrigin, mailer, now, print });
    // The device host may run in the same process, and needs Node's own Request and Response.
    const server = createServer(forBrowsers, getRequestListener(app.fetch, { overrideGlobalObjects: false }));
    // Longer than clients keep an idle connection, so that none is closed under a request.
    server.keepAliveTimeout = 65_000;
    server.once(TAKEN, () => options.onTaken?.());
    await listen(server, options.port, options.address, options.orAnotherPort);
    return {
      port: portOf(server),
      async stop() {
        const closed = once(server.close(), "close");
        server.closeAllConnections();
        await closed;
        db.close();
      },
    };
  } catch (error) {
    db.close();
    throw error;
  }
}

function makeApp(parts: Parts): Hono<ServerEnv> {
  const app = new Hono<ServerEnv>();
  const report = (error: unknown, { req, env }: Context<ServerEnv>) => {
    // A caller who has left in the middle of a body is no fault of the server.
    if (env.incoming.errored) return;
    parts.print(`${req.routePath} has failed: ${error instanceof Error ? error.message : error}`);
  };

  app.use(async (context, next) => {
    context.header("X-Content-Type-Options", "nosniff");
    context.header("Referrer-Policy", "no-referrer");
    // The app never posts from a browser page; a page that does is somebody else's.
    if (context.req.method === "POST" && context.req.header("origin"))
      return context.text("Not for pages", 403);
    return next();
  });

  for (const routesOf of [accountRoutes, syncRoutes, driveRoutes, languageRoutes, fileRoutes]) {
    for (const [path, route] of Object.entries(routesOf(parts))) {
      app.post(`/api/v1/${path}`, answerWith(route, report));
    }
  }
  for (const [path, route] of Object.entries(languageStreams(parts))) {
    app.post(`/api/v1/${path}`, streamWith(route, report));
  }
  app.route("/", site(parts));

  app.notFound((context) => sendPage(context, "Not found", html`<p>There is no such page here.</p>`, 404));
  app.onError((error, context) => {
    if (error instanceof Refusal) return context.text(error.message, 400);
    report(error, context);
    return context.text("The server has failed.", 500);
  });
  return app;
}
