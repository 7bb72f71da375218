// Binds a drive through the app's form.

import type { Page } from "playwright-core";
import type { CloudToken } from "../../src/kit/drives/driveClient";
import { type FormDrive, InputConfig } from "../../src/kit/sync/inputConfig";

/** Fills in the open form. */
export async function fillDriveForm(page: Page, type: FormDrive, record: CloudToken): Promise<void> {
  const fields = page.getByRole("dialog").locator("input");
  for (const [at, { key }] of InputConfig[type].inputs.entries())
    await fields.nth(at).fill(String(record[key] ?? ""));
}

/** Starts on the screen that is shown after the first sign-in. */
export async function bindDrive(page: Page, type: FormDrive, record: CloudToken): Promise<void> {
  await page.getByRole("button", { name: new RegExp(`^${InputConfig[type].label}`) }).click();
  await fillDriveForm(page, type, record);
  await page.getByRole("button", { name: "Confirm" }).click();
  await page.getByText("Binding successful").waitFor();
}
