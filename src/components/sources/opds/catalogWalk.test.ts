/*
 * Lets two page loads of one CatalogWalk overlap and checks that the page opened last stays on
 * show.
 */
import { expect, it, onTestFinished } from "vitest";
import { startSmallServer } from "../../../../test/servers/frame";
import { CatalogWalk } from "./catalogWalk";

it("lets no slow page take the place of one that was opened after it", async () => {
  let release = () => {};
  const held = new Promise<void>((resolve) => (release = resolve));
  const server = await startSmallServer(async ({ url }) => {
    if (url.pathname === "/slow") await held;
    return { body: `<feed><title>${url.pathname}</title></feed>` };
  });
  onTestFinished(server.stop);
  const walk = new CatalogWalk({ url: server.url, username: "", password: "" });
  const slow = walk.open("Slow", `${server.url}/slow`);
  await walk.open("Quick", `${server.url}/quick`);
  // Only now can the slow page answer. Its turn is outdated by then, so the walk drops the feed.
  release();
  await slow;
  expect(walk.state.getState().feed?.title).toBe("/quick");
});
