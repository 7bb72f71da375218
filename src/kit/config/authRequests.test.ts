/*
 * Guards two rules of the OAuth requests: which providers get the China callback page, and that
 * each request is an independent copy. The provider names are read from the config objects, so a
 * newly added provider is covered without a change here.
 */
import { expect, test } from "vitest";
import { createDriveAuthRequest, getDriveCallbackUrl, getLoginCallbackUrl } from "./authRequests";
import { ThirdpartyConfig } from "./cloudConfig";
import { DriveAuthRequest, LoginAuthRequest, type LoginProvider, type OAuthDrive } from "./oauthConfig";

test("the China callback page is used only in China, and only for providers where it is registered", () => {
  const logins = Object.keys(LoginAuthRequest) as LoginProvider[];
  const drives = Object.keys(DriveAuthRequest) as OAuthDrive[];
  const china = ThirdpartyConfig.cnCallbackUrl;

  expect(logins.filter((login) => getLoginCallbackUrl(login, "china") === china)).toEqual(["microsoft"]);
  // Sorted, so that the order of the keys in DriveAuthRequest does not matter.
  expect(drives.filter((drive) => getDriveCallbackUrl(drive, "china") === china).sort()).toEqual([
    "adrive",
    "dubox",
    "microsoft",
    "microsoft_exp",
    "yiyiwu",
  ]);
  expect(logins.some((login) => getLoginCallbackUrl(login, "global") === china)).toBe(false);
  expect(drives.some((drive) => getDriveCallbackUrl(drive, "global") === china)).toBe(false);
});

test("every request is a copy of its own: added parameters do not leak into the next one", () => {
  // Writes into the nested object on purpose: a shallow copy of the request would still share
  // extraParams, and "display" would turn up in the next request.
  createDriveAuthRequest("dubox", "global").extraParams.display = "mobile";

  expect(createDriveAuthRequest("dubox", "china").extraParams).toEqual({
    response_type: "code",
    scope: "basic,netdisk",
    device_id: expect.any(String),
    qrcode: "1",
  });
});
