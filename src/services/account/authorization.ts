// The way to a provider's or a drive's sign-in page, and back. The request is stored with a random value that travels
// in its `state`; a link counts only when it brings that value back to the screen that asked, in time, and only once.

import { bytesToHex, randomBytes } from "@noble/hashes/utils.js";
import * as v from "valibot";
import { authBrowser } from "@/device/network/authBrowser";
import {
  createDriveAuthRequest,
  createLoginAuthRequest,
  type EditableAuthRequest,
} from "@/kit/config/authRequests";
import {
  accountPromptParams,
  DriveDiscovery,
  LoginDiscovery,
  type LoginProvider,
  type OAuthDrive,
} from "@/kit/config/oauthConfig";
import { createQueue } from "@/kit/util/serialQueue";
import { TokenService } from "../tokenService";
import { getServerRegion } from "./serverRegion";
import { showFailure } from "./sessionClient";
import { getUserRequest } from "./userApi";

export type LoginScreenName = "login" | "setting/account";
export type DriveScreenName = "bind-drive" | "setting/sync-option" | "import-cloud";
export type AccountAction = "addLogin" | "deleteAccount";

/**
 * A single slot for logins and drives alike: a new request overwrites the one before, and the
 * older link then no longer matches.
 */
const STORED = "auth_request";
const VALID_TIME = 30 * 60_000;

const storedRequest = v.object({
  screen: v.string(),
  service: v.string(),
  action: v.optional(v.picklist(["addLogin", "deleteAccount"])),
  nonce: v.string(),
  time: v.number(),
});

/**
 * The nonce and time are hidden by the type only; the object that takeAuthRequest gives still
 * holds them.
 */
type Asked = Omit<v.InferOutput<typeof storedRequest>, "nonce" | "time">;

export function openLoginPage(screen: LoginScreenName, provider: LoginProvider, action?: AccountAction) {
  const request = createLoginAuthRequest(provider, getServerRegion());
  Object.assign(request.extraParams, accountPromptParams[provider]);
  return open({ screen, service: provider, action }, request, LoginDiscovery[provider].authorizationEndpoint);
}

export function openDrivePage(screen: DriveScreenName, drive: OAuthDrive) {
  const request = createDriveAuthRequest(drive, getServerRegion());
  Object.assign(request.extraParams, accountPromptParams[drive]);
  if (screen === "bind-drive" && drive === "dubox") request.extraParams.display = "mobile";
  return open({ screen, service: drive }, request, DriveDiscovery[drive].authorizationEndpoint);
}

/**
 * Taking a request reads, compares and deletes, with waits between, so two links handled at once
 * could both find it stored. In the queue, the second starts after the first has deleted it, and
 * gets null.
 */
const inTurn = createQueue();

/** What was asked for, when `state` answers the stored request of this screen. The request is used up by that. */
export function takeAuthRequest(screen: string, state: string): Promise<Asked | null> {
  return inTurn(async () => {
    const stored = readJson(await TokenService.getToken(STORED), storedRequest);
    // Strips "state|" or "state$", whichever `open` put in front. Unreadable text becomes null,
    // and its missing nonce can't equal the stored string.
    const returned = readJson(state.replace(/^state[|$]/, ""), v.object({ nonce: v.string() }));
    // A mismatch leaves the request stored, so a stray link doesn't spoil the right one that may
    // still come.
    if (!stored || stored.screen !== screen || stored.nonce !== returned?.nonce) return null;
    await TokenService.deleteToken(STORED);
    // The request is already deleted here, so a late link uses it up too. After 31 minutes,
    // 1,860,000 ms exceed the 1,800,000 allowed, which gives null. The absolute value also turns
    // down a time that lies too far ahead, as after the clock was set back.
    return Math.abs(Date.now() - stored.time) <= VALID_TIME ? stored : null;
  });
}

/**
 * A request without a client id gets one from the server's registration, which may also replace
 * the endpoint. If the server refuses, nothing is stored or opened, and an earlier request stays
 * as it was.
 */
async function open(asked: Asked, request: EditableAuthRequest, usualEndpoint: string): Promise<void> {
  const { screen, service, action } = asked;
  let [clientId, endpoint] = [request.clientId, usualEndpoint];
  if (!clientId) {
    const reply = await getUserRequest().getRegistration({ provider: service });
    if (reply.code !== 200 || !reply.data)
      return showFailure("Authorization failed", reply, { id: "authorize" });
    clientId = reply.data.client_id;
    endpoint = reply.data.authorization_endpoint ?? endpoint;
  }
  const nonce = bytesToHex(randomBytes(16));
  // Stored before the browser opens, so that the returning link finds it.
  await TokenService.setToken(STORED, JSON.stringify({ ...asked, nonce, time: Date.now() }));
  const state = {
    deeplink: `veldo-reader://${screen}`,
    service,
    action,
    nonce,
    origin: authBrowser.origin(),
  };
  // These two providers reject a "|" in the state.
  const prefix = service === "boxnet" || service === "adrive" ? "state$" : "state|";
  // The fixed parameters come after extraParams and win over equal names. The state is encoded
  // twice, by hand and by URLSearchParams; reading the parameter undoes one, readJson the other.
  const query = new URLSearchParams({
    ...request.extraParams,
    ...(request.scopes.length > 0 && { scope: request.scopes.join(" ") }),
    client_id: clientId,
    redirect_uri: request.redirectUri,
    response_type: request.responseType,
    state: prefix + encodeURIComponent(JSON.stringify(state)),
  });
  authBrowser.open(`${endpoint}${endpoint.includes("?") ? "&" : "?"}${query}`);
}

function readJson<Value>(text: string, shape: v.GenericSchema<unknown, Value>): Value | null {
  try {
    return v.parse(shape, JSON.parse(decodeURIComponent(text)));
  } catch {
    return null;
  }
}
