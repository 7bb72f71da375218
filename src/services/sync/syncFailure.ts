// What the user is told when work with the default data source has failed.

import { DriveError } from "@/kit/drives/driveClient";
import { ConfigService } from "@/kit/settings/configService";
import { labelOfSource } from "@/kit/sync/syncOptions";
import { i18n } from "@/locales/i18n";
import { ServerRefusal } from "../account/sessionClient";
import { explainFailure } from "../explainFailure";

export function failureText(error: unknown): string {
  const isExplained =
    error instanceof DriveError ? error.trouble !== "other" : error instanceof ServerRefusal;
  if (isExplained) {
    return explainFailure(i18n.t(labelOfSource(ConfigService.getItem("defaultSyncOption") ?? "")), error);
  }
  return i18n.t(
    error instanceof DriveError
      ? "Tasks failed after multiple retries, please check the network connection or reauthorize the data source in the settings"
      : "Synchronization failed",
  );
}
