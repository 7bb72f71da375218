/*
 * Checks what reasonToKeep answers when one provider is taken out of a list of logins.
 */
import { expect, it } from "vitest";
import { reasonToKeep } from "./loginOptions";

const google = { provider: "google", email: "" };
const github = { provider: "github", email: "" };
const email = (address: string) => ({ provider: "email", email: address });

// In the last row a doubtful address comes first among the remaining logins, but github is left
// too, so google may go.
it.each([
  [[google], "google", "Please keep at least one login option"],
  [[google, email("a@example.org")], "google", "The remaining email is not a recommended email provider"],
  [[google, email("a@example.org")], "email", null],
  [[google, email("a@gmail.com")], "google", null],
  [[email("a@example.org"), google, github], "google", null],
] as const)("of %j keeps %s because: %s", (logins, provider, reason) => {
  expect(reasonToKeep(logins, provider)).toBe(reason);
});
