// Signs in through the app's screens, with the code that the server has printed.

import type { Page } from "playwright-core";
import { printedCode, type ReachableServer } from "../account/testServer";

/** On the screen that verifies an address. */
export async function enterCode(page: Page, server: ReachableServer, email: string): Promise<void> {
  await page.getByRole("textbox", { name: "Enter your email" }).fill(email);
  await page.getByRole("button", { name: "Send code" }).click();
  await page.getByText("Your code is shown in the terminal").waitFor();
  await page.getByRole("textbox", { name: "Enter code" }).fill(printedCode(server, email));
  await page.getByRole("button", { name: /^(Continue|Delete now)$/ }).click();
}

export async function signInByEmail(page: Page, server: ReachableServer, email?: string) {
  await page.goto(new URL("/login", page.url()).href);
  await chooseEmail(page, server, email);
}

/** On the screen that offers the ways to sign in. */
export async function chooseEmail(page: Page, server: ReachableServer, email = "reader@example.org") {
  await page.getByRole("button", { name: "Use Email to continue" }).click();
  await enterCode(page, server, email);
  await page.getByText("Login successful").waitFor();
}

/** On the server's page between a provider's and the app. */
export const returnToApp = (page: Page): Promise<void> =>
  page.getByRole("link", { name: /^Go on at http:\/\/localhost:/ }).click();
