/*
 * Checks the token service against the secure store. The first two tests pin down how a key's
 * cached reading follows writes, deletions and failures, and the last one that concurrent callers
 * and a reloaded module get the same device id. The module's cache is shared between the tests, so
 * each test works with keys of its own.
 */
import { expect, test, vi } from "vitest";
import { secureStore } from "@/device/storage/secureStore";
import { TokenService } from "./tokenService";

test("a token is what was stored last, also while an earlier read is under way", async () => {
  expect(await TokenService.getToken("access_token")).toBe("");
  let answer = (_value: string) => {};
  const slowRead = new Promise<string>((resolve) => {
    answer = resolve;
  });
  // Only the next read hangs until `answer` is called. The write below replaces the cached reading
  // meanwhile, so "old" reaches the early caller alone.
  vi.spyOn(secureStore, "get").mockReturnValueOnce(slowRead);

  const early = TokenService.getToken("refresh_token");
  await TokenService.setToken("refresh_token", "new");
  answer("old");
  await early;

  expect(await TokenService.getToken("refresh_token")).toBe("new");
  await TokenService.deleteToken("refresh_token");
  expect(await TokenService.getToken("refresh_token")).toBe("");
  expect(await secureStore.get("refresh_token")).toBeNull();
});

test("a failed write changes nothing, and a failed read is tried again", async () => {
  await TokenService.setToken("is_authed", "yes");
  vi.spyOn(secureStore, "set").mockRejectedValueOnce(new Error("The disk is full"));
  await expect(TokenService.setToken("is_authed", "no")).rejects.toThrow("full");
  expect(await TokenService.getToken("is_authed")).toBe("yes");

  vi.spyOn(secureStore, "get").mockRejectedValueOnce(new Error("The device host does not answer"));
  await expect(TokenService.getToken("user_info")).rejects.toThrow();
  // The rejected reading has left the cache, so this call asks the store again.
  expect(await TokenService.getToken("user_info")).toBe("");
});

test("an installation has one id, however many ask for it at once", async () => {
  const [first, second] = await Promise.all([TokenService.getFingerprint(), TokenService.getFingerprint()]);

  expect(first).toMatch(/^[0-9a-f]{32}$/);
  expect(second).toBe(first);
  // A reloaded module starts without a cached id, so an equal id must come from the store.
  vi.resetModules();
  const restarted = await import("./tokenService");
  expect(await restarted.TokenService.getFingerprint()).toBe(first);
});
