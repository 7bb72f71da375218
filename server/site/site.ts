// All that needs no account: the web pages, the update feed, notices, and the files of the server's own folder.

import { appendFile, readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { serveStatic } from "@hono/node-server/serve-static";
import { Hono } from "hono";
import { html } from "hono/html";
import * as v from "valibot";
import appConfig from "../../app.config";
import { Call, jsonOf, MB, type ServerEnv } from "../base/api";
import { countToLimit } from "../base/limits";
import type { Parts } from "../base/parts";
import { FeaturedFiles } from "../featured/featuredFiles";
import { callbackPage } from "./callback";
import { askForNotices, sendPage } from "./page";
import { pages } from "./texts";

/**
 * Names the URL path and the subfolder of `files` at once: a request for /fonts/a.ttf is answered
 * from files/fonts/a.ttf.
 */
const FILE_FOLDERS = ["fonts", "backgrounds", "tts_samples"];

const lines = v.optional(v.array(v.string()), []);
/**
 * A loose object keeps keys that are not named here, and `newest` spreads them into its answer. A
 * missing `new` or `fix` becomes an empty list, which the changelog relies on when it joins the
 * two.
 */
const release = v.looseObject({ version: v.string(), new: lines, fix: lines });
/** Oldest first. */
const notices = v.array(v.string());
const report = v.object({ answer: v.string(), question: v.string(), reason: v.string() });

/**
 * /en/support shows the same text as the "faq" page, but without notices and without marking them
 * as seen.
 */
const links = html`<nav>
  <a href="/en/support">Help</a><a href="/en/term">Terms of Service</a><a href="/en/privacy">Privacy Policy</a>
</nav>`;

/**
 * Hono runs matching handlers in the order in which they are registered, so the order of the
 * routes below matters.
 */
export function site(parts: Parts): Hono<ServerEnv> {
  const { db, folder } = parts;
  const app = new Hono<ServerEnv>();

  /** Read at every request, so that a change needs no restart. */
  async function readOwn<Content>(name: string, shape: v.GenericSchema<unknown, Content>) {
    // A read that fails does not throw: it goes on as empty text to the same check as a file of
    // the wrong shape. Callers get undefined and choose their own fallback.
    const read = v.safeParse(shape, jsonOf(await readFile(join(folder, name), "utf8").catch(() => "")));
    return read.success ? read.output : undefined;
  }

  /** Without a file, the newest version that the server knows of is the one that it came with. */
  async function newest(isStable: boolean) {
    const stable = (await readOwn("update.json", release)) ?? {
      version: appConfig.version,
      new: [],
      fix: [],
    };
    const preview = isStable ? undefined : await readOwn("update-preview.json", release);
    const facts = { stable: preview ? "no" : "yes", stable_version: stable.version, skippable: "yes" };
    // The preview wins over the stable release when there is one. With 1.2.0 in update.json and
    // 1.3.0 in update-preview.json, `version` is 1.3.0, `stable` is "no" and `stable_version`
    // stays 1.2.0. The file's keys are spread last, so a `skippable` in it replaces the "yes"
    // above.
    return { ...facts, ...(preview ?? stable) };
  }

  app.get("/api/update_mobile", async (context) => context.json({ log: await newest(false) }));
  app.get("/api/update_mobile_stable", async (context) => context.json({ log: await newest(true) }));

  app.post("/api/get_notification", async (context) => {
    const { device_uuid } = await new Call(context).json(v.object({ device_uuid: v.string() }));
    const count = (await readOwn("notices.json", notices))?.length ?? 0;
    const device = db.get<{ notices_seen: number }>(
      "SELECT notices_seen FROM devices WHERE uuid = ?",
      device_uuid,
    );
    // With 5 notices and 3 seen, 2 are unread. A device without a row has seen none. If the file
    // has shrunk to 2 notices, the difference of -1 becomes 0.
    return context.json({ result: "ok", unread: Math.max(0, count - (device?.notices_seen ?? 0)) });
  });

  app.post("/api/llm_report", async (context) => {
    const call = new Call(context);
    // Stringifying escapes line breaks inside the texts, so a report takes exactly one line of the
    // file. The schema drops fields that it does not name.
    const line = JSON.stringify(await call.json(report));
    // The result is not used, so only a throw can stop the request here; the call must stay ahead
    // of the append.
    countToLimit(parts, "reports", call.peer);
    const path = join(folder, "reports.jsonl");
    // No file yet counts as size 0, and the append below then creates it. The mode applies only at
    // that creation.
    const size = (await stat(path).catch(() => null))?.size ?? 0;
    if (size > 10 * MB) return context.json({ result: "full" }, 507);
    await appendFile(path, `${line}\n`, { mode: 0o600 });
    return context.json({ result: "ok" });
  });

  const files = join(folder, "files");
  const featured = new FeaturedFiles(files);
  for (const name of FILE_FOLDERS) {
    // Runs before the static handler for the same path, which it reaches through `next`. If
    // `provide` throws, the request ends with 503 and no file is looked for.
    app.get(`/${name}/*`, async (context, next) => {
      try {
        await featured.provide(context.req.path);
      } catch (error) {
        parts.print(
          `${context.req.path} could not be had: ${error instanceof Error ? error.message : error}`,
        );
        return context.text("Not now", 503);
      }
      return next();
    });
    app.get(`/${name}/*`, serveStatic({ root: files }));
  }

  for (const path of ["/callback", "/callback/"])
    app.get(path, (context) => callbackPage(context, parts.appOrigin));
  app.get("/", (context) => context.redirect("/en/"));

  // The pages are English in every language.
  app.get("/:language{[a-z]{2}}/changelog", async (context) => {
    const log = await newest(false);
    const entries = [...log.new, ...log.fix].map((line) => html`<li>${line}</li>`);
    const list =
      entries.length > 0 ? html`<ul>${entries}</ul>` : html`<p>This server has no notes on it.</p>`;
    return sendPage(context, "Changelog", html`<h2>Version ${log.version}</h2>${list}${links}`);
  });

  // Must stay below the changelog route: `pages` has no such name, so this handler would answer it
  // with 404.
  app.get("/:language{[a-z]{2}}/*", async (context) => {
    // Any two-letter language has the same length, so /de/faq gives "faq" too, and /de/ gives the
    // empty name of the welcome page.
    const name = context.req.path.slice("/en/".length);
    const [title, ...paragraphs] = pages.get(name) ?? [];
    if (!title) return context.notFound();
    const news = name === "faq" ? ((await readOwn("notices.json", notices)) ?? []) : [];
    const device = context.req.query("device");
    if (name === "faq" && device)
      db.run("UPDATE devices SET notices_seen = ? WHERE uuid = ?", news.length, device);
    // Notices are stored oldest first and shown newest first, on a copy. A notice that begins with
    // "#" becomes a heading as well.
    const content = [...(news.length > 0 ? ["#Notices", ...news.toReversed()] : []), ...paragraphs].map(
      (text) => (text.startsWith("#") ? html`<h2>${text.slice(1)}</h2>` : html`<p>${text}</p>`),
    );
    return sendPage(context, title, html`${content}${links}${name === "faq" ? askForNotices : ""}`);
  });

  return app;
}
