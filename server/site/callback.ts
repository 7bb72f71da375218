// The page that providers and drives send people back to. It leads on to a screen of the app and nowhere else: by the
// app's own scheme on a phone, or to the app's window on the very computer that the browser runs on. `state` names that
// window's port, and may come from anybody: whoever listens at the port gets a code that signs in as the user.

import type { Context } from "hono";
import { html } from "hono/html";
import * as v from "valibot";
import { jsonOf } from "../base/api";
import { sendPage } from "./page";

const SCHEME = "veldo-reader://";
const screens = ["login", "setting/account", "bind-drive", "setting/sync-option", "import-cloud"];

const request = v.object({
  deeplink: v.picklist(screens.map((screen) => SCHEME + screen)),
  service: v.string(),
  /** Where the app runs in a browser. */
  origin: v.optional(v.pipe(v.string(), v.regex(/^http:\/\/localhost(:\d{1,5})?$/))),
});

/** `appOrigin` is known to a server that an app has started for itself. Others let the user decide. */
export function callbackPage(context: Context, appOrigin?: () => string | undefined) {
  context.header("Cache-Control", "no-store");
  const { code: given = "", state = "", locationid } = context.req.query();
  const written = state.replace(/^state[|$]/, "");
  const read = v.safeParse(request, jsonOf(decoded(written)));
  const code = given && /^\d+$/.test(locationid ?? "") ? `${given}$${locationid}` : given;
  if (!read.success) {
    if (!code) return sendPage(context, "Nothing to do", html`<p>Start signing in from the app.</p>`, 400);
    // Somebody has opened the provider's page by hand.
    const advice = html`<p>Choose "Manually enter token" in the app and paste this. Give it to nobody else.</p>`;
    return sendPage(context, "Your token", html`${advice}<p><code>${code}</code></p>`);
  }
  const { deeplink, origin } = read.output;
  if (origin && appOrigin && origin !== appOrigin())
    return sendPage(context, "Not your app", html`<p>${origin} is not where Veldo Reader runs.</p>`, 400);
  const screen = origin ? `${origin}/${deeplink.slice(SCHEME.length)}` : deeplink;
  // Without a code the user has declined, and just comes back.
  const address = code ? `${screen}?${new URLSearchParams({ code, state: `state|${written}` })}` : screen;
  if (origin && appOrigin) return context.redirect(address);
  if (origin) {
    context.header("X-Frame-Options", "DENY");
    const content = html`<p>Veldo Reader is about to go on at <code>${origin}</code>.</p>
      <p>
        Your Veldo Reader window should have this address. If it has another one, or if you have not started this
        yourself, close the page: whoever sent you here could sign in as you.
      </p>
      <p><a href="${address}">Go on at ${origin}</a></p>`;
    return sendPage(context, "Back to the app", content);
  }
  // A phone's browser may open an app only at a tap.
  context.header("Refresh", `0; url=${address}`);
  return sendPage(context, "Back to the app", html`<p><a href="${address}">Open Veldo Reader</a></p>`);
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return "";
  }
}
