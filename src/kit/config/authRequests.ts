// OAuth authorisation requests, ready to send. Each caller gets a copy that it may extend, with the callback URL for
// the user's server region.

import { type ServerRegion, ThirdpartyConfig } from "./cloudConfig";
import {
  type AuthRequest,
  DriveAuthRequest,
  LoginAuthRequest,
  type LoginProvider,
  type OAuthDrive,
} from "./oauthConfig";

export interface EditableAuthRequest extends AuthRequest {
  scopes: string[];
  extraParams: Record<string, string>;
}

// Only these providers have the China callback page registered; the others accept only the global one.
const loginsWithChinaPage: readonly LoginProvider[] = ["microsoft"];
const drivesWithChinaPage: readonly OAuthDrive[] = [
  "microsoft",
  "microsoft_exp",
  "dubox",
  "yiyiwu",
  "adrive",
];

export function getLoginCallbackUrl(provider: LoginProvider, region: ServerRegion): string {
  return callbackUrl(region === "china" && loginsWithChinaPage.includes(provider));
}

export function getDriveCallbackUrl(drive: OAuthDrive, region: ServerRegion): string {
  return callbackUrl(region === "china" && drivesWithChinaPage.includes(drive));
}

export function createLoginAuthRequest(provider: LoginProvider, region: ServerRegion): EditableAuthRequest {
  return copyRequest(LoginAuthRequest[provider], getLoginCallbackUrl(provider, region));
}

export function createDriveAuthRequest(drive: OAuthDrive, region: ServerRegion): EditableAuthRequest {
  return copyRequest(DriveAuthRequest[drive], getDriveCallbackUrl(drive, region));
}

function callbackUrl(isChinaPage: boolean): string {
  return isChinaPage ? ThirdpartyConfig.cnCallbackUrl : ThirdpartyConfig.callbackUrl;
}

function copyRequest(request: AuthRequest, redirectUri: string): EditableAuthRequest {
  return { ...request, redirectUri, scopes: [...request.scopes], extraParams: { ...request.extraParams } };
}
