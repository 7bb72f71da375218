// OAuth requests and endpoints for sign-in providers and drives. The account server exchanges the authorisation codes
// for tokens; the app never does.

import { buildSettings } from "./buildSettings";
import { ThirdpartyConfig } from "./cloudConfig";

export interface AuthRequest {
  clientId: string;
  scopes: readonly string[];
  usePKCE: boolean;
  responseType: string;
  redirectUri: string;
  extraParams: Readonly<Record<string, string>>;
}

export interface Discovery {
  authorizationEndpoint: string;
  tokenEndpoint: string;
}

export type LoginProvider = "google" | "microsoft" | "facebook" | "github" | "apple" | "email";

export type OAuthDrive =
  | "dropbox"
  | "yandex"
  | "boxnet"
  | "pcloud"
  | "dubox"
  | "yiyiwu"
  | "adrive"
  | "microsoft"
  | "google"
  | "microsoft_exp"
  | "google_exp";

function authRequest(
  clientId: string,
  scopes: readonly string[],
  extraParams: Record<string, string>,
): Readonly<AuthRequest> {
  return {
    clientId,
    scopes,
    usePKCE: false,
    responseType: "code",
    redirectUri: ThirdpartyConfig.callbackUrl,
    extraParams,
  };
}

export const LoginAuthRequest: Readonly<Record<LoginProvider, Readonly<AuthRequest>>> = {
  google: authRequest(ThirdpartyConfig.googleClientId, ["openid email profile"], {
    prompt: "consent",
    scope: "openid email profile",
  }),
  microsoft: authRequest(
    ThirdpartyConfig.microsoftClientId,
    ["openid", "profile", "User.Read", "offline_access"],
    { scope: "openid profile User.Read offline_access" },
  ),
  facebook: authRequest(ThirdpartyConfig.facebookClientId, [], { scope: "" }),
  github: authRequest(ThirdpartyConfig.githubClientId, ["user:email"], { scope: "user:email" }),
  apple: authRequest(ThirdpartyConfig.appleClientId, [], {}),
  email: authRequest("", [], { scope: "" }),
};

export const LoginDiscovery: Readonly<Record<LoginProvider, Readonly<Discovery>>> = {
  microsoft: {
    authorizationEndpoint: "https://login.microsoftonline.com/common/oauth2/v2.0/authorize",
    tokenEndpoint: "https://login.microsoftonline.com/common/oauth2/v2.0/token",
  },
  google: {
    authorizationEndpoint: "https://accounts.google.com/o/oauth2/v2/auth",
    tokenEndpoint: "https://oauth2.googleapis.com/token",
  },
  facebook: {
    authorizationEndpoint: "https://www.facebook.com/v12.0/dialog/oauth",
    tokenEndpoint: "https://graph.facebook.com/v12.0/oauth/access_token",
  },
  github: {
    authorizationEndpoint: "https://github.com/login/oauth/authorize",
    tokenEndpoint: "https://github.com/login/oauth/access_token",
  },
  apple: {
    authorizationEndpoint: "https://appleid.apple.com/auth/authorize",
    tokenEndpoint: "https://appleid.apple.com/auth/token",
  },
  email: { authorizationEndpoint: "", tokenEndpoint: "" },
};

export const DriveAuthRequest: Readonly<Record<OAuthDrive, Readonly<AuthRequest>>> = {
  dropbox: authRequest(ThirdpartyConfig.dropboxClientId, [], { token_access_type: "offline" }),
  yandex: authRequest(ThirdpartyConfig.yandexClientId, [], { response_type: "code", force_confirm: "true" }),
  boxnet: authRequest(ThirdpartyConfig.boxClientId, [], {
    grant_type: "authorization_code",
    box_subject_type: "enterprise",
    scope: "root_readwrite",
  }),
  pcloud: authRequest(ThirdpartyConfig.pcloudClientId, [], { grant_type: "authorization_code" }),
  dubox: authRequest(ThirdpartyConfig.duboxClientId, [], {
    response_type: "code",
    scope: "basic,netdisk",
    device_id: buildSettings.duboxDeviceId,
    qrcode: "1",
  }),
  yiyiwu: authRequest(ThirdpartyConfig.yiyiwuClientId, [], { response_type: "code" }),
  adrive: authRequest(ThirdpartyConfig.adriveClientId, [], {
    grant_type: "authorization_code",
    scope: "user:base,file:all:write,file:all:read",
  }),
  // "microsoft" and "google" can access only the app's own files, the "_exp" variants the whole drive.
  microsoft: authRequest(ThirdpartyConfig.microsoftClientId, [], {
    scope: "files.readwrite.appfolder offline_access",
  }),
  google: authRequest(ThirdpartyConfig.googleClientId, [], {
    prompt: "consent",
    scope: "https://www.googleapis.com/auth/drive.file",
    access_type: "offline",
  }),
  microsoft_exp: authRequest(ThirdpartyConfig.microsoftClientId, [], {
    scope: "files.readwrite.all offline_access",
  }),
  google_exp: authRequest(ThirdpartyConfig.googleClientId, [], {
    prompt: "consent",
    scope: "https://www.googleapis.com/auth/drive",
    access_type: "offline",
  }),
};

/**
 * Parameters that make the provider ask for the account or for consent every time. A provider that skips the question
 * for known users would hand out an authorisation code to anybody who gets the user to follow a link.
 */
export const accountPromptParams: Partial<
  Record<LoginProvider | OAuthDrive, Readonly<Record<string, string>>>
> = {
  google: { prompt: "select_account consent" },
  google_exp: { prompt: "select_account consent" },
  microsoft: { prompt: "select_account" },
  microsoft_exp: { prompt: "select_account" },
  github: { prompt: "select_account" },
  dropbox: { force_reapprove: "true" },
  pcloud: { force_reapprove: "true" },
  dubox: { confirm_login: "1" },
};

export const DriveDiscovery: Readonly<Record<OAuthDrive, Readonly<Discovery>>> = {
  dropbox: {
    authorizationEndpoint: "https://www.dropbox.com/oauth2/authorize",
    tokenEndpoint: "https://www.dropbox.com/oauth2/token",
  },
  yandex: {
    authorizationEndpoint: "https://oauth.yandex.com/authorize",
    tokenEndpoint: "https://oauth.yandex.com/token",
  },
  boxnet: {
    authorizationEndpoint: "https://account.box.com/api/oauth2/authorize",
    tokenEndpoint: "https://api.box.com/oauth2/token",
  },
  pcloud: {
    authorizationEndpoint: "https://my.pcloud.com/oauth2/authorize",
    tokenEndpoint: "https://api.pcloud.com/oauth2_token",
  },
  dubox: {
    authorizationEndpoint: "https://openapi.baidu.com/oauth/2.0/authorize",
    tokenEndpoint: "https://openapi.baidu.com/oauth/2.0/token",
  },
  yiyiwu: {
    authorizationEndpoint: "https://passportapi.115.com/open/authorize",
    tokenEndpoint: "https://passportapi.115.com/open/authorize",
  },
  adrive: {
    authorizationEndpoint: "https://openapi.alipan.com/oauth/authorize",
    tokenEndpoint: "https://openapi.alipan.com/oauth/token",
  },
  microsoft: LoginDiscovery.microsoft,
  google: LoginDiscovery.google,
  microsoft_exp: LoginDiscovery.microsoft,
  google_exp: LoginDiscovery.google,
};
