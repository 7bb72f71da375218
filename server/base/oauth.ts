// Codes and refresh tokens become tokens at a provider. Every address comes from this table or from the settings.

import * as v from "valibot";
import { jsonOf, notSetUp, Refusal } from "./api";
import type { Registration, Settings } from "./settings";

/**
 * One row of the table below. `name` is for people and fills `{{name}}` in refusals; without
 * `takesJson` the fields are sent as a form.
 */
interface Provider {
  name: string;
  tokenUrl: string;
  /** Where refresh tokens go elsewhere than codes. */
  refreshUrl?: string;
  takesJson?: true;
}

/**
 * `satisfies` checks the rows but keeps their literal keys, from which `ProviderKey` is made.
 */
const providers = {
  google: { name: "Google", tokenUrl: "https://oauth2.googleapis.com/token" },
  microsoft: { name: "Microsoft", tokenUrl: "https://login.microsoftonline.com/common/oauth2/v2.0/token" },
  github: { name: "GitHub", tokenUrl: "https://github.com/login/oauth/access_token" },
  facebook: { name: "Facebook", tokenUrl: "https://graph.facebook.com/v12.0/oauth/access_token" },
  apple: { name: "Apple", tokenUrl: "https://appleid.apple.com/auth/token" },
  dropbox: { name: "Dropbox", tokenUrl: "https://api.dropboxapi.com/oauth2/token" },
  yandex: { name: "Yandex Disk", tokenUrl: "https://oauth.yandex.com/token" },
  boxnet: { name: "Box", tokenUrl: "https://api.box.com/oauth2/token" },
  pcloud: { name: "pCloud", tokenUrl: "https://api.pcloud.com/oauth2_token" },
  dubox: { name: "Dubox", tokenUrl: "https://openapi.baidu.com/oauth/2.0/token" },
  adrive: {
    name: "Aliyun Drive",
    tokenUrl: "https://openapi.alipan.com/oauth/access_token",
    takesJson: true,
  },
  yiyiwu: {
    name: "115 Yun",
    tokenUrl: "https://passportapi.115.com/open/authCodeToToken",
    refreshUrl: "https://passportapi.115.com/open/refreshToken",
  },
} satisfies Record<string, Provider>;

export type ProviderKey = keyof typeof providers;

/**
 * `Object.hasOwn` also turns away inherited names such as "constructor". `providerKey` asks only
 * after cutting the suffix, so "google_exp" passes as "google".
 */
const isProviderKey = (key: string): key is ProviderKey => Object.hasOwn(providers, key);

/** The drives with full access are registered together with their plain twins. */
export const providerKey = v.pipe(
  v.string(),
  v.transform((key) => key.replace(/_exp$/, "")),
  v.guard(isProviderKey),
);

/**
 * The fields bear the names that providers expect, because `askForTokens` spreads them into the
 * request unchanged.
 */
export type Grant =
  | { grant_type: "authorization_code"; code: string; redirect_uri: string }
  | { grant_type: "refresh_token"; refresh_token: string };

/**
 * Other fields of a reply are dropped. `expires_in` ends as a number: "7200" becomes 7200, and a
 * missing one counts as 3600. An empty access token makes the reply a failed one.
 */
const tokens = v.object({
  access_token: v.pipe(v.string(), v.nonEmpty()),
  refresh_token: v.nullish(v.string()),
  expires_in: v.optional(v.pipe(v.union([v.number(), v.string()]), v.transform(Number)), 3600),
});
/** 115 wraps them. */
const tokenReply = v.union([
  tokens,
  v.pipe(
    v.object({ data: tokens }),
    v.transform(({ data }) => data),
  ),
]);

/** The words in which providers say that a code or token is no good, and not that they are in trouble. */
const badGrant = new RegExp(
  [
    "invalid_grant|bad_verification_code|expired_token|Invalid(Code|RefreshToken)|RefreshTokenExpired",
    // pCloud, then 115: of a refresh token that is damaged, revoked or expired.
    "Invalid 'code'",
    '"code":\\s*401401(14|15|16|19|20)\\b',
  ].join("|"),
);

/**
 * An empty `clientId` counts as not set up, like a missing entry; both throw a `Refusal` with the
 * code 501.
 */
export function registrationOf(settings: Settings, provider: ProviderKey): Registration {
  const registration = settings.providers[provider];
  if (!registration?.clientId) throw notSetUp("This provider is not set up on this server.");
  return registration;
}

/** Refuses with 400 only when the provider has refused the grant: the app then drops the drive. */
export async function askForTokens(settings: Settings, key: ProviderKey, grant: Grant, otherUrl?: string) {
  // Typed as `Provider` because the rows' own types do not all have `refreshUrl` and `takesJson`.
  const provider: Provider = providers[key];
  const { clientId, clientSecret, tokenUrl } = registrationOf(settings, key);
  const fields = { ...grant, client_id: clientId, client_secret: clientSecret };
  const usualUrl = (grant.grant_type === "refresh_token" && provider.refreshUrl) || provider.tokenUrl;
  // An address in the settings wins over the caller's `otherUrl`, and that over the table.
  const { status, text } = await askProvider(key, tokenUrl ?? otherUrl ?? usualUrl, {
    method: "POST",
    headers: {
      "content-type": provider.takesJson ? "application/json" : "application/x-www-form-urlencoded",
    },
    body: provider.takesJson ? JSON.stringify(fields) : new URLSearchParams(fields).toString(),
  });
  // The body decides before the status does, since a provider may report an error with status 200.
  // There `{"error":"bad_verification_code"}` has no access token and leads to 400. The same text
  // with status 502 leads to 503, so that an outage does not cost the user the drive.
  const read = v.safeParse(tokenReply, jsonOf(text));
  if (read.success) return read.output;
  if (status < 500 && badGrant.test(text))
    throw new Refusal(400, "{{name}} rejected this sign-in.", { values: { name: provider.name } });
  const values = { name: provider.name, status };
  throw new Refusal(503, "{{name}} did not complete the sign-in (status {{status}}).", { values });
}

/**
 * Returns whatever status the provider gives, for the caller to judge; only a request that fails
 * altogether throws.
 */
export async function askProvider(
  key: ProviderKey,
  url: string,
  { headers, ...wanted }: { method?: string; headers: Record<string, string>; body?: string },
): Promise<{ status: number; text: string }> {
  try {
    // A redirect counts as a failure, so the client secret in the body is not sent on to another
    // address. The time limit covers reading the text too, which is why that is awaited inside the
    // `try`.
    const reply = await fetch(url, {
      ...wanted,
      headers: { accept: "application/json", "user-agent": "Veldo Reader", ...headers },
      redirect: "error",
      signal: AbortSignal.timeout(30_000),
    });
    return { status: reply.status, text: await reply.text() };
  } catch {
    throw new Refusal(503, "The server cannot reach {{name}}.", { values: { name: providers[key].name } });
  }
}
