// What the user is told when work with the default data source has failed.

import { DriveError } from "@/kit/drives/driveClient";
import { i18n } from "@/locales/i18n";
import { sourceLabel } from "@/services/sync/sourceLabel";
import { ServerRefusal } from "../account/sessionClient";
import { explainFailure } from "../explainFailure";

/**
 * Chooses between three texts: an explanation that names the default data source, for a
 * ServerRefusal or a DriveError with a known trouble or advice; the hint about retries for other
 * DriveErrors, such as failureOf's substitute; and a general sentence for anything else.
 */
export function failureText(error: unknown): string {
  const isExplained =
    error instanceof DriveError
      ? error.trouble !== "other" || error.advice !== undefined
      : error instanceof ServerRefusal;
  if (isExplained) {
    return explainFailure(sourceLabel(), error);
  }
  return i18n.t(
    error instanceof DriveError
      ? "Tasks failed after multiple retries, please check the network connection or reauthorize the data source in the settings"
      : "Synchronization failed",
  );
}
