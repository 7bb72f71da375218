// What the user is told when work with a drive has failed.

import { DriveError, type DriveTrouble } from "@/kit/drives/driveClient";
import { i18n } from "@/locales/i18n";
import { failureText as refusalText } from "../account/sessionClient";
import { ServerRefusal } from "./veldoSync";

const advices: Partial<Record<DriveTrouble, string>> = {
  refused:
    "The data source refused the login. Please check the username and password, or authorize it again.",
  unreachable: "The data source cannot be reached. Please check its address and your network.",
  full: "The data source has no space left.",
  busy: "The data source takes no more requests at the moment. Please try again later.",
  unavailable: "This kind of data source is not available on this device.",
};

/** Translated; empty when nothing more is known than that it failed. */
export function adviceFor(error: unknown): string {
  const advice = error instanceof DriveError && (error.advice ?? advices[error.trouble]);
  return advice ? i18n.t(advice) : "";
}

export function failureText(error: unknown): string {
  if (error instanceof ServerRefusal) {
    return refusalText("Synchronization failed, error code", error.reply);
  }
  if (!(error instanceof DriveError)) return i18n.t("Synchronization failed");
  const text =
    "Tasks failed after multiple retries, please check the network connection or reauthorize the data source in the settings";
  return [i18n.t(text), adviceFor(error)].filter(Boolean).join("\n");
}
