// The client for the user's account: signing in, logins, devices, the user's record.

import * as v from "valibot";
import type { LoginProvider } from "../config/oauthConfig";
import { BaseRequest } from "./baseRequest";
import type { Shape } from "./serverReply";

/** Shows that the user owns a login. For e-mail the code is the address, "#" and the mailed code. */
export interface LoginProof {
  code: string;
  provider: LoginProvider;
  scope?: string;
  redirect_uri: string;
}

export interface SignInRequest extends LoginProof {
  device_name: string;
  device_type: string;
  device_os: string;
  locale: string;
  os_version: string;
  device_uuid: string;
  app_version: string;
}

export interface UserConfig {
  is_enable_veldo_sync: string;
  default_sync_option: string | null;
  /** The source's credential as it is stored on the device. */
  default_sync_token: string;
}

/**
 * A null or missing text becomes "", so it does not make the whole reply fail.
 */
const text = v.nullish(v.string(), "");

/**
 * Only the id is required. One entry without it fails the whole list, and withShape then turns a
 * 200 into code 500.
 */
const device = v.object({
  device_uuid: v.string(),
  device_name: text,
  device_os: text,
  os_version: text,
  device_type: text,
  /** Seconds. */
  time_created: v.nullish(v.number(), 0),
});
const devices = v.nullish(v.array(device), []);
const login = v.object({ provider: v.string(), email: text });

/**
 * Loose, so fields that are not named here stay in the record instead of being dropped.
 */
export const userRecord = v.looseObject({
  account_id: v.nullish(v.string()),
  is_enable_veldo_sync: v.nullish(v.string()),
  default_sync_option: v.nullish(v.string()),
  default_sync_token: v.nullish(v.string()),
  time_created: v.optional(v.number()),
});

export type AccountDevice = v.InferOutput<typeof device>;
export type AccountLogin = v.InferOutput<typeof login>;
export type UserInfo = v.InferOutput<typeof userRecord>;

/**
 * A missing refresh token is accepted as "". With that in the store, a later renewal ends with 401
 * without asking the server.
 */
const signedIn = v.object({ access_token: v.string(), refresh_token: text, devices });
/** A server without a mail service shows the code to whoever runs it. */
const codeSent = v.nullish(v.object({ delivery: v.optional(v.string()) }));
const registration = v.object({
  client_id: v.string(),
  authorization_endpoint: v.optional(v.pipe(v.string(), v.regex(/^https?:\/\//))),
});
/**
 * Accepts missing data too, so that the reply's code alone decides; callers get the data as
 * unknown.
 */
const anything = v.unknown();

export class UserRequest extends BaseRequest {
  /**
   * Works before there is a session: with no tokens stored, the renewal gives 401 without a
   * request, inSession ignores that, and the request goes out with an empty bearer token.
   */
  loginRegister = (data: SignInRequest) => this.post("public/user/login_register", signedIn, data);
  sendEmailCode = (data: { email: string; lang: string }) =>
    this.post("public/user/send_email_code", codeSent, data);
  checkEmailRegistration = (data: { email: string }) =>
    this.post("public/user/check_email_registration", anything, data);
  /** The server's client id at a sign-in provider or drive. */
  getRegistration = (data: { provider: string }) =>
    this.post("public/user/get_registration", registration, data);
  getProviders = () => this.post("public/user/get_providers", v.object({ providers: v.array(v.string()) }));

  /**
   * Tokens are read when the request's turn in the queue comes, so they must stay in the store
   * until this has been answered.
   */
  logout = () => this.post("member/user/logout", anything);
  getDevice = () => this.post("member/user/get_devices", v.object({ devices }));
  removeDeivce = (data: { device_uuids: readonly string[] }) =>
    this.post("member/user/remove_devices", anything, data);
  /**
   * The data come back unchecked, unlike those of getLoginsV2, where each entry must have a
   * provider.
   */
  getLogins = () => this.post("member/user/get_logins", anything);
  getLoginsV2 = () => this.post("member/user/get_logins_v2", v.array(login));
  addLogin = (data: LoginProof) => this.post("member/user/add_login", anything, data);
  removeLogin = (data: { provider: string }) => this.post("member/user/remove_login", anything, data);
  getUserInfo = () => this.post("member/user/get_info", userRecord);
  updateUserConfig = (data: UserConfig) => this.post("member/user/update_config", anything, data);
  deleteAccount = (data: LoginProof) => this.post("member/user/delete_account", anything, data);

  private post<Data>(path: string, shape: Shape<Data>, data?: object) {
    // Takes its place in the queue that all clients share, so a slow request elsewhere delays it.
    // The path "member/user/logout" becomes "/api/v1/member/user/logout", below the region's base
    // address.
    return this.requestWithRetry({ url: `/api/v1/${path}`, data, shape });
  }
}
