// The frame of the server's few web pages. They load nothing, and run no script but the one below.

import { createHash } from "node:crypto";
import type { Context } from "hono";
import { html, raw } from "hono/html";

export type Markup = ReturnType<typeof html>;

/** Has the app, when the page is shown inside it, ask for new notices from now on. */
const script = `const message = '{"event":"new-message"}';
if (window.ReactNativeWebView) ReactNativeWebView.postMessage(message);
else parent.postMessage({ veldoMessage: message }, "*");`;

export const askForNotices = raw(`<script>${script}</script>`);

const policy = `default-src 'none'; style-src 'unsafe-inline'; script-src 'sha256-${createHash("sha256")
  .update(script)
  .digest("base64")}'`;

const style = `
  :root { color-scheme: light dark; background: Canvas; font: 16px/1.55 system-ui, sans-serif; }
  body { max-width: 38rem; margin: 0 auto; padding: 4rem 1.25rem 2rem; overflow-wrap: anywhere; }
  h1 { font-size: 1.6rem; margin-top: 0; } h2 { font-size: 1.1rem; margin: 1.6rem 0 0; }
  p { margin: .5rem 0; } code { user-select: all; }
  nav { margin-top: 2.5rem; display: flex; flex-wrap: wrap; gap: .4rem 1.2rem; font-size: .9rem; }`;

export function sendPage(context: Context, title: string, content: Markup, status: 200 | 400 | 404 = 200) {
  context.header("Content-Security-Policy", policy);
  const page = html`<!doctype html>
    <html lang="en">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width, initial-scale=1" />
      <title>${title} · Veldo Reader</title>
      <style>${raw(style)}</style>
      <h1>${title}</h1>
      ${content}
    </html>`;
  return context.html(page, status);
}
