/*
 * Loads the build configuration once per distribution channel and compares the Android permissions
 * that the two results declare and block.
 */
import { afterEach, expect, it, vi } from "vitest";

afterEach(() => vi.unstubAllEnvs());

async function permissionsOf(channel: string) {
  vi.stubEnv("DISTRIBUTION_CHANNEL", channel);
  // Without this, the second import would return the cached module, with the permissions of the
  // first channel.
  vi.resetModules();
  const { AppConfig } = await import("../../app.config");
  const { permissions = [], blockedPermissions = [] } = AppConfig.android ?? {};
  return { declared: permissions, blocked: blockedPermissions };
}

it("asks for nothing in the store's build that the store forbids", async () => {
  const own = await permissionsOf("");
  const store = await permissionsOf("play-store");
  expect(store.declared).toHaveLength(3);
  expect(store.blocked).toHaveLength(13);
  // What other builds may do, a module must not bring back into this one.
  const dropped = own.declared.filter((permission) => !store.declared.includes(permission));
  // The store's list may hold more than these, but each permission it drops has to be blocked.
  expect(store.blocked).toEqual(expect.arrayContaining([...dropped, ...own.blocked]));
  expect(own.declared.filter((permission) => own.blocked.includes(permission))).toEqual([]);
});
