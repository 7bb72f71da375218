// Holds back what screens show later than the rest, and checks that nothing moves away under the user's finger then.

import { expect, it, onTestFinished } from "vitest";
import { makeEpub, numberedText } from "../../engine/test/makeEpub";
import { startTestServer } from "../account/testServer";
import { makeBookFolder } from "../bookFolder";
import { openApp } from "./app";
import { signInByEmail } from "./signIn";

const book = makeEpub({ chapters: [{ name: "one.xhtml", title: "One", body: numberedText(4, "a") }] });
const hint = "To be set up on the account server first";

// For each screen, isLate is a text that marks the request to hold back, button the text whose
// place is watched, and brings a text that shows up only once the answer has arrived.
it.each([
  { screen: "/", isLate: "books.db", button: "Favorites", brings: "Total 1 books" },
  { screen: "/login", isLate: "get_providers", button: "Use Email to continue", brings: hint },
  { screen: "/setting/account", isLate: "get_providers", button: "Delete account", brings: hint },
])("keeps the buttons of $screen in place", async ({ screen, isLate, button, brings }) => {
  const server = await startTestServer();
  const { page, host, close } = await openApp({}, await makeBookFolder(book), server.url);
  onTestFinished(async () => {
    await close();
    await server.stop();
  });
  // Signing in comes before the route is set, so that none of its own requests is held back.
  if (screen === "/setting/account") await signInByEmail(page, server);
  let goOn = () => {};
  // The promise runs its function at once, so goOn already releases the gate when it is called
  // later.
  const isHeld = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  const hasBegun = new Promise<void>((resolve) => {
    void page.route("**/api/**", async (route) => {
      const request = route.request();
      const data = request.headers()["x-veldo-data"] ?? "";
      // A request may name what it wants in its address, its body or an encoded header, so all
      // three are searched.
      if (`${request.url()}${request.postData()}${decodeURIComponent(data)}`.includes(isLate)) {
        resolve();
        await isHeld;
      }
      await route.continue();
    });
  });
  await page.goto(host.origin + screen);
  const pressed = page.getByText(button).filter({ visible: true });
  const place = async () => (await pressed.boundingBox())?.y;
  await pressed.waitFor();
  // Without this wait the place could be measured before the screen has asked for the late part at
  // all.
  await hasBegun;
  const before = await place();
  goOn();
  await page.getByText(brings).first().waitFor();
  // Only the vertical position is compared: content that arrives above the button would push it
  // down.
  expect(await place()).toBe(before);
});
