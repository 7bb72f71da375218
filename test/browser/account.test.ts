// Tests the account screens with a real account server and a fake sign-in provider.

import type { Page } from "playwright-core";
import { afterAll, expect, it, onTestFinished } from "vitest";
import { startLanguageModel } from "../account/languageModel";
import { startProvider } from "../account/provider";
import { startTestServer, TestDevice } from "../account/testServer";
import { openApp, sheetsGone } from "./app";
import { dropFiles } from "./dropFiles";
import { chooseEmail, enterCode, returnToApp, signInByEmail } from "./signIn";

/**
 * The provider and the model serve all tests here, so listeners and answers set by one test stay
 * for the next. Accounts do not, because `start` makes a new server each time.
 */
const provider = await startProvider();
const model = await startLanguageModel();
afterAll(() => Promise.all([provider.stop(), model.stop()]));

async function start() {
  const server = await startTestServer({
    providers: { google: provider.registration },
    languageModel: model.settings,
  });
  const app = await openApp({}, undefined, server.url);
  // Registered per test, so both are also stopped after a failure, the app first because it uses
  // the server.
  onTestFinished(async () => {
    await app.close();
    await server.stop();
  });
  const go = (path: string) => app.page.goto(app.host.origin + path);
  return { ...app, server, go };
}

/**
 * The last match is clicked, and a string must match the whole name, so "Google" does not find
 * "Google: Bound".
 */
const press = (page: Page, name: string | RegExp) =>
  page.getByRole("button", { name, exact: true }).last().click();
const said = (page: Page, text: string) => page.getByText(text).first().waitFor();

it("signs in, adds and removes a login, removes a device and deletes the account", async () => {
  const { page, server, go, errors } = await start();
  const email = "ann@gmail.com";
  await signInByEmail(page, server, email);
  // A second device that talks to the server without the browser. Its id is also its device name,
  // which labels its checkbox below.
  const tablet = await new TestDevice(server, "Kitchen tablet").signIn(email);

  await go("/setting/account");
  await press(page, `Email: ${email}`);
  await said(page, "Please keep at least one login option");
  await press(page, "Google: Not bound");
  await returnToApp(page);
  await said(page, "Addition successful");
  // The provider's redirect puts the code into the URL; the app has to remove it from there.
  expect(page.url()).not.toContain("code=");
  await press(page, "Google: Bound");
  await press(page, "Confirm");
  await said(page, "Removal successful");
  await sheetsGone(page);

  // The access token has expired.
  server.pass(3600);
  await press(page, "Manage devices");
  await page.getByRole("checkbox", { name: /Kitchen tablet/ }).click();
  // The tablet has the only checkbox, so the device in use cannot be ticked for removal.
  expect(await page.getByRole("checkbox").count()).toBe(1);
  await press(page, "Remove selected");
  await said(page, "Devices removed successfully");
  expect((await tablet.renew()).code).toBe(401);
  await sheetsGone(page);

  await press(page, "Delete account");
  await press(page, "Start deleting");
  await press(page, "Email");
  await enterCode(page, server, email);
  await said(page, "Deletion successful");
  await said(page, "Member login");
  // The e-mail address stays blocked after the deletion: signing in with a code is refused instead
  // of creating a new account.
  expect((await tablet.signInWith(await tablet.proofOf(email))).msg).toContain("deleted account");
  expect(errors).toEqual([]);
});

it("leads a signed-out user from a book's form to the login, and back to the entered values", async () => {
  const { page, server, errors } = await start();
  await said(page, "Empty book list");
  await dropFiles(page, { "tides.txt": new TextEncoder().encode("High and low") });
  await said(page, "Added successfully: tides");
  await page.getByRole("button", { name: /tides/ }).last().click({ button: "right" });
  await press(page, "Edit book");
  const name = page.getByRole("textbox", { name: "Please enter book name" });
  const author = page.getByRole("textbox", { name: "Please enter author name" });
  await author.fill("Ann");
  await press(page, "Get metadata");
  await press(page, "Member login");
  await page.waitForURL("**/login");
  await expect.poll(() => page.getByRole("dialog").count()).toBe(0);
  await sheetsGone(page);
  // The form must come back with the unsaved author after a visit to the login without signing in.
  await page.goBack();
  expect(await author.inputValue()).toBe("Ann");

  await name.fill("Tides");
  // The import of newly dropped files waits until the form is closed.
  await dropFiles(page, { "moon.txt": new TextEncoder().encode("Full and new") });
  await press(page, "Analyze");
  await press(page, "Member login");
  await chooseEmail(page, server);
  await expect.poll(() => name.inputValue()).toBe("Tides");
  expect(await author.inputValue()).toBe("Ann");
  await press(page, "Confirm");
  await said(page, "Saved successfully");
  expect(errors).toEqual([]);
});

it("accepts a provider's redirect once, only on the screen that requested it, and no forged link", async () => {
  const { page, go } = await start();
  const codes: unknown[] = [];
  // Records each code that the account server sends to the provider in exchange for tokens.
  provider.server.service.on("beforeResponse", (_reply, request) => codes.push(request.body.code));
  let state = "";
  // `once` changes only the first redirect, so the later deletion gets a real code.
  provider.server.service.once("beforeAuthorizeRedirect", ({ url }) => {
    state = url.searchParams.get("state") ?? "";
    // The user declines, so the request is still pending.
    url.searchParams.delete("code");
  });
  // Opens a redirect URL by hand, and returns when the app has taken the code out of it, whether
  // or not it accepted the state.
  const follow = async (path: string, code: string, state: string) => {
    await go(`${path}?${new URLSearchParams({ code, state })}`);
    await page.waitForURL((url) => !url.search.includes("code="));
  };

  await go("/login");
  await press(page, "Use Github to continue");
  await said(page, "This provider is not set up on this server.");
  // The wait starts before the click, because a quick load could otherwise be over before anyone
  // listens.
  await Promise.all([page.waitForEvent("load"), press(page, "Use Google to continue")]);
  await returnToApp(page);
  // Keeps the form of the state but zeroes its 32 hexadecimal digits, so it matches no pending
  // request.
  await follow("/login", "forged", state.replace(/[0-9a-f]{32}/, "0".repeat(32)));
  await follow("/login", "without", `state|${encodeURIComponent('{"service":"google"}')}`);
  await follow("/login", "asked", state);
  await said(page, "Login successful");
  await follow("/login", "again", state);
  await follow("/setting/account", "elsewhere", state);

  await press(page, "Delete account");
  await press(page, "Start deleting");
  await press(page, "Google");
  await returnToApp(page);
  await said(page, "Deletion successful");
  // Of the five codes followed by hand only "asked" arrives; the other entry is the code that the
  // provider issued to confirm the deletion.
  expect(codes).toEqual(["asked", expect.stringMatching(/^[\w-]{36}$/)]);
});

it("finds an imported book's title and metadata", async () => {
  const { page, server, go } = await start();
  await signInByEmail(page, server);
  await go("/setting/general");
  await page.getByRole("switch", { name: /Recognize book title/ }).click();
  await go("/");
  await page.getByRole("tab").first().waitFor();
  // Set before the drop, because the import asks the model for the title. The file name contains
  // more than "Emma", so the message shows that the answer was used.
  model.pieces = ['{"name":"Emma","author":"Jane Austen"}'];
  await dropFiles(page, { "emma_v2 (site).txt": Buffer.from("Emma Woodhouse, handsome, clever, and rich.") });
  await said(page, "Added successfully: Emma");
  await sheetsGone(page);

  await page.getByRole("button", { name: /^Emma/ }).first().click({ button: "right" });
  await press(page, "Edit book");
  model.pieces = [
    '{"books":[{"name":"Emma","author":"J. Austen","publisher":"Murray","description":"<b>Wit</b>"}]}',
  ];
  await press(page, "Get metadata");
  await page.getByRole("button", { name: /Murray/ }).click();
  await press(page, "Use");
  // Murray occurs only in the model's answer, so it proves that the chosen record filled the form.
  await expect.poll(() => page.getByPlaceholder("Please enter publisher name").inputValue()).toBe("Murray");
  model.pieces = ['{"name":"Emma: A Novel"}'];
  await press(page, "Analyze");
  await said(page, "Analyzed successfully");
  const names = ["book", "author"].map((field) =>
    page.getByPlaceholder(`Please enter ${field} name`).inputValue(),
  );
  // The last answer has no author, so the one from the metadata has to stay; only the name
  // changes.
  expect(await Promise.all(names)).toEqual(["Emma: A Novel", "J. Austen"]);
});
