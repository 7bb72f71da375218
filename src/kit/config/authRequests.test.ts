import { expect, test } from "vitest";
import { createDriveAuthRequest, getDriveCallbackUrl, getLoginCallbackUrl } from "./authRequests";
import { ThirdpartyConfig } from "./cloudConfig";
import { DriveAuthRequest, LoginAuthRequest, type LoginProvider, type OAuthDrive } from "./oauthConfig";

test("only the providers that know the China page are sent there, and only in China", () => {
  const logins = Object.keys(LoginAuthRequest) as LoginProvider[];
  const drives = Object.keys(DriveAuthRequest) as OAuthDrive[];
  const china = ThirdpartyConfig.cnCallbackUrl;

  expect(logins.filter((login) => getLoginCallbackUrl(login, "china") === china)).toEqual(["microsoft"]);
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

test("what one screen adds to its request does not reach the next request", () => {
  createDriveAuthRequest("dubox", "global").extraParams.display = "mobile";

  expect(createDriveAuthRequest("dubox", "china").extraParams).toEqual({
    response_type: "code",
    scope: "basic,netdisk",
    device_id: expect.any(String),
    qrcode: "1",
  });
});
