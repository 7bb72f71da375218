// Signs in through the app's screens, with the verification code that the server has printed.

import type { Page } from "playwright-core";
import { printedCode, type ReachableServer } from "../account/testServer";
import { sheetsGone } from "./app";

/** Enters the code on the verification screen. */
export async function enterCode(page: Page, server: ReachableServer, email: string): Promise<void> {
  await page.getByRole("textbox", { name: "Enter your email" }).fill(email);
  await page.getByRole("button", { name: "Send code" }).click();
  await page.getByText("Your code is shown in the terminal").waitFor();
  await page.getByRole("textbox", { name: "Enter code" }).fill(printedCode(server, email));
  await page.getByRole("button", { name: /^(Continue|Delete now)$/ }).click();
}

export async function signInByEmail(page: Page, server: ReachableServer, email?: string) {
  // A sheet that closes goes back in the history, which would stop this.
  await sheetsGone(page);
  await page.goto(new URL("/login", page.url()).href);
  await chooseEmail(page, server, email);
}

/** Signs in by e-mail, starting on the screen with the sign-in methods. */
export async function chooseEmail(page: Page, server: ReachableServer, email = "reader@example.org") {
  await page.getByRole("button", { name: "Use Email to continue" }).click();
  await enterCode(page, server, email);
  await page.getByText("Login successful").waitFor();
}

/** Continues from the server's page that follows the provider's. */
export const returnToApp = (page: Page): Promise<void> =>
  page.getByRole("link", { name: /^Go on at http:\/\/localhost:/ }).click();
