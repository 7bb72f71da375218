// For an account's drives: their credentials are encrypted here and stored on the devices, and their tokens are fetched
// with the secrets that only the server has.

import * as v from "valibot";
import { sessionOf } from "../accounts/sessions";
import { Refusal, type Routes } from "../base/api";
import { askForTokens, providerKey } from "../base/oauth";
import type { Parts } from "../base/parts";

/**
 * Takes the place of pCloud's address in the provider table when a code names region 2.
 */
const PCLOUD_EUROPE = "https://eapi.pcloud.com/oauth2_token";

export function driveRoutes(parts: Parts): Routes {
  return {
    // "credential" has to be the same here and in `decrypt_token`, or nothing that devices have
    // stored would open again. The limit of 32,000 bytes leaves room for the way back: sealing
    // adds 28 bytes and base64url a third, which makes at most 42,704 characters, below the 64 KB
    // that `decrypt_token` reads.
    async "pro/thirdparty/encrypt_token"(call) {
      const { key } = sessionOf(parts, call);
      const { token } = await call.json(v.object({ token: v.string() }), 32_000);
      return { encrypted_token: key.seal(token, "credential").toString("base64url") };
    },

    async "pro/thirdparty/decrypt_token"(call) {
      const { key } = sessionOf(parts, call);
      const { encrypted_token } = await call.json(v.object({ encrypted_token: v.string() }));
      // A changed text, another account's key and a cut-off value all throw in `open`, and get the
      // same answer.
      try {
        return { token: key.open(Buffer.from(encrypted_token, "base64url"), "credential").toString() };
      } catch {
        throw new Refusal(
          400,
          "The login of this data source is damaged or belongs to another account. Please authorize it again.",
        );
      }
    },

    async "pro/thirdparty/auth_token"(call) {
      sessionOf(parts, call);
      const wanted = v.object({ provider: providerKey, code: v.string(), redirect_uri: v.string() });
      const { provider, code, redirect_uri } = await call.json(wanted);
      // `as const` keeps `grant_type` a literal, without which the object would not fit `Grant`.
      const grant = { grant_type: "authorization_code", code, redirect_uri } as const;
      if (provider !== "pcloud") return askForTokens(parts.settings, provider, grant);
      // Its code names the region, and its one token never expires.
      const [ownCode = "", region] = code.split("$");
      // "abc$2" gives the code "abc" and Europe; "abc" alone has no region and goes to the usual
      // address.
      const url = region === "2" ? PCLOUD_EUROPE : undefined;
      const tokens = await askForTokens(parts.settings, provider, { ...grant, code: ownCode }, url);
      return { ...tokens, refresh_token: tokens.access_token };
    },

    async "pro/thirdparty/refresh_token"(call) {
      sessionOf(parts, call);
      const wanted = v.object({ provider: providerKey, refresh_token: v.string() });
      const { provider, refresh_token } = await call.json(wanted);
      const tokens = await askForTokens(parts.settings, provider, {
        grant_type: "refresh_token",
        refresh_token,
      });
      // `||` and not `??`: a provider that sends no new refresh token, null or an empty one leaves
      // the old one in use.
      return { ...tokens, refresh_token: tokens.refresh_token || refresh_token };
    },
  };
}
