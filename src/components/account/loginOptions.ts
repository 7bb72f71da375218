// The ways of signing in, in the order in which every list shows them.

import { EmailProviders } from "@/kit/account/emailProviders";
import type { AccountLogin } from "@/kit/account/userRequest";
import type { LoginProvider } from "@/kit/config/oauthConfig";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { closeSheet, openInputSheet, openListSheet } from "../sheets/sheetRequests";

export type LoginOption = { label: TextKey; value: LoginProvider };

export const LoginOptions: readonly LoginOption[] = [
  { label: "Google", value: "google" },
  { label: "Email", value: "email" },
  { label: "Microsoft", value: "microsoft" },
  { label: "Github", value: "github" },
  { label: "Apple", value: "apple" },
];

export const loginOptionsWithout = (...providers: LoginProvider[]): LoginOption[] =>
  LoginOptions.filter(({ value }) => !providers.includes(value));

/** Why a login has to stay: the user must keep a way in that can be relied on. */
export function reasonToKeep(logins: readonly AccountLogin[], provider: LoginProvider): TextKey | null {
  const [only, ...others] = logins.filter((login) => login.provider !== provider);
  if (!only) return "Please keep at least one login option";
  const isDoubtful = only.provider === "email" && !EmailProviders.includes(only.email.split("@")[1] ?? "");
  return isDoubtful && others.length === 0 ? "The remaining email is not a recommended email provider" : null;
}

/** Asks for a provider, then for the code that the user has from it. */
export async function askForToken(
  list: readonly LoginOption[],
  numberOfLines: number,
  onToken: (provider: LoginProvider, token: string) => Promise<unknown>,
): Promise<void> {
  const { t } = i18n;
  const title = t("Select login option");
  const answer = await openListSheet({ title, list, target: "addLogin", height: 350, isDismiss: false });
  const option = list.find(({ value }) => value === answer?.value);
  if (!option) return;
  const placeholder = t("Enter the {{name}} token", { name: t(option.label) });
  openInputSheet({
    title: t("Add {{name}}", { name: t(option.label) }),
    inputs: [{ type: "input", key: "token", defaultValue: "", placeholder, numberOfLines }],
    height: 350,
    handleConfirm({ token = "" }) {
      closeSheet();
      void onToken(option.value, token);
    },
  });
}
