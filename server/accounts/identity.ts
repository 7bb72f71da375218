// Who a proof belongs to. A login is a provider and that provider's id for the person; an address that a provider
// names is only shown, and never joins two logins.

import { createLocalJWKSet, jwtVerify } from "jose";
import * as v from "valibot";
import { jsonOf, Refusal, textUpTo } from "../base/api";
import { countToLimit } from "../base/limits";
import { askForTokens, askProvider, registrationOf } from "../base/oauth";
import type { Parts } from "../base/parts";
import { checkCode } from "./emailCodes";

export const loginProof = v.object({
  provider: v.picklist(["email", "google", "microsoft", "github", "facebook", "apple"]),
  code: textUpTo(8192),
  redirect_uri: v.optional(textUpTo(2048), ""),
});

type Proof = v.InferOutput<typeof loginProof>;

export interface Identity {
  provider: string;
  subject: string;
  email: string;
  /** To be called together with the change that the proof allows. */
  spend: () => void;
}

/** Where a provider tells whose token it is; for Apple, the keys that sign its tokens. */
const identityUrls = {
  google: "https://openidconnect.googleapis.com/v1/userinfo",
  microsoft: "https://graph.microsoft.com/oidc/userinfo",
  github: "https://api.github.com/user",
  facebook: "https://graph.facebook.com/me?fields=id,email",
  apple: "https://appleid.apple.com/auth/keys",
};

const id = v.optional(v.pipe(v.union([v.string(), v.number()]), v.transform(String)));
const person = v.object({ sub: id, id, email: v.nullish(v.string(), "") });

export async function identify(parts: Parts, proof: Proof, peer: string): Promise<Identity> {
  const { provider, code, redirect_uri } = proof;
  if (provider === "email") {
    const mark = code.lastIndexOf("#");
    const email = code.slice(0, Math.max(0, mark)).toLowerCase();
    return { provider, subject: email, email, spend: checkCode(parts, email, code.slice(mark + 1)) };
  }
  const { clientId, identityUrl = identityUrls[provider] } = registrationOf(parts.settings, provider);
  countToLimit(parts, "providerLoginsForPeer", peer);
  let facts: unknown;
  if (provider === "apple") {
    facts = await readAppleToken(code, clientId, identityUrl);
  } else {
    const grant = { grant_type: "authorization_code", code, redirect_uri } as const;
    const { access_token } = await askForTokens(parts.settings, provider, grant);
    const reply = await askProvider(provider, identityUrl, {
      headers: { authorization: `Bearer ${access_token}` },
    });
    facts = reply.status === 200 ? jsonOf(reply.text) : null;
  }
  const read = v.safeParse(person, facts);
  const subject = read.success && (read.output.sub || read.output.id);
  if (!read.success || !subject) throw new Refusal(503, "The provider did not say who signed in.");
  // A provider's code counts once at the provider.
  return { provider, subject, email: read.output.email, spend: () => {} };
}

async function readAppleToken(token: string, audience: string, keysUrl: string): Promise<unknown> {
  const { text } = await askProvider("apple", keysUrl, { headers: {} });
  try {
    const times = { maxTokenAge: "10m", clockTolerance: "2m" };
    const expected = { audience, issuer: new URL(keysUrl).origin, algorithms: ["RS256"], ...times };
    return (await jwtVerify(token, createLocalJWKSet(JSON.parse(text)), expected)).payload;
  } catch {
    throw new Refusal(400, "{{name}} rejected this sign-in.", { values: { name: "Apple" } });
  }
}
