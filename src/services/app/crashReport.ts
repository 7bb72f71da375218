// Crash reports: from people who have not switched them off, and only while they run the newest version that the update
// feed has named. A report holds the failure and the version, nothing about its user. A build that names no address for
// them sends none.

import { DeviceError } from "@/device/deviceError";
import { request } from "@/device/network/http";
import { reportNativeCrashes } from "@/device/system/nativeCrashes";
import { systemFacts } from "@/device/system/system";
import { onUncaughtError } from "@/device/system/uncaughtErrors";
import { buildSettings } from "@/kit/config/buildSettings";
import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { maskSecrets } from "@/kit/util/maskSecrets";
import { RequestError } from "../account/publicServer";
import { AppConfig } from "../appConfig";

export interface CrashEvent {
  time: string;
  version: string;
  platform: string;
  name: string;
  message: string;
  stack: string;
}

/** What the event was made from. */
export interface CrashHint {
  originalException?: unknown;
}

let address = "";
const reported = new WeakSet<object>();

/** Decided once, at the start of the app. */
export function startCrashReport(to: string = buildSettings.crashReportUrl): boolean {
  if (!isCrashReportAllowed()) return false;
  if (buildSettings.nativeCrashUrl) reportNativeCrashes(buildSettings.nativeCrashUrl);
  if (to === "") return false;
  address = to;
  onUncaughtError(reportCrash);
  return true;
}

/** Sends a failure, each one once. */
export function reportCrash(exception: unknown): void {
  if (address === "") return;
  if (typeof exception === "object" && exception !== null) {
    if (reported.has(exception)) return;
    reported.add(exception);
  }
  const event = beforeSend(eventOf(exception), { originalException: exception });
  if (!event) return;
  const headers = { "content-type": "application/json" };
  // A report that cannot be sent is not worth another failure.
  request({ url: address, method: "POST", headers, body: JSON.stringify(event), timeout: 30_000 }).catch(
    () => {},
  );
}

function isCrashReportAllowed(): boolean {
  return (
    !isOn("isDisableCrashReport") && ConfigService.getReaderConfig("latestVersion") === AppConfig.version
  );
}

/** Gives the event back when it is to be sent. A line that is down is no fault of the app. */
export function beforeSend(event: CrashEvent, hint: CrashHint): CrashEvent | null {
  const exception = hint.originalException;
  if (typeof exception !== "object" || exception === null) return event;
  if (exception instanceof RequestError) return null;
  if (exception instanceof DeviceError && ["unreachable", "timeout"].includes(exception.code)) return null;
  return /Network Error|network connection/.test(String(exception)) ? null : event;
}

function eventOf(exception: unknown): CrashEvent {
  const error = exception instanceof Error ? exception : new Error(String(exception));
  const { os, osVersion } = systemFacts();
  return {
    time: new Date().toISOString(),
    version: AppConfig.version,
    platform: `${os} ${osVersion}`,
    name: error.name,
    message: maskSecrets(error.message),
    stack: maskSecrets(error.stack ?? ""),
  };
}
