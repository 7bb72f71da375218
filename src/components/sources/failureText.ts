import { i18n } from "@/locales/i18n";

/** What went wrong and why, for a toast; without `what`, only why. */
export function failureText(error: unknown, what?: string): string {
  const why = i18n.t(error instanceof Error ? error.message : String(error));
  return what ? `${i18n.t(what)}: ${why}` : why;
}
