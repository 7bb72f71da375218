// Sends crash reports. Users can opt out, and only the newest version in the update feed reports. A report contains the
// error and the app's version, but no user data. Without `crashReportUrl` in the build settings, nothing is sent.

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

/** Context for `beforeSend`: the error from which the event was created. */
export interface CrashHint {
  originalException?: unknown;
}

let address = "";
const reported = new WeakSet<object>();

/** Called once when the app starts. Later changes of the opt-out apply from the next start. */
export function startCrashReport(to: string = buildSettings.crashReportUrl): boolean {
  if (!isCrashReportAllowed()) return false;
  if (buildSettings.nativeCrashUrl) reportNativeCrashes(buildSettings.nativeCrashUrl);
  if (to === "") return false;
  address = to;
  onUncaughtError(reportCrash);
  return true;
}

/** Reports an error. The same error object is reported only once. */
export function reportCrash(exception: unknown): void {
  if (address === "") return;
  if (typeof exception === "object" && exception !== null) {
    if (reported.has(exception)) return;
    reported.add(exception);
  }
  const event = beforeSend(eventOf(exception), { originalException: exception });
  if (!event) return;
  const headers = { "content-type": "application/json" };
  // Ignored, because reporting this error would fail, too.
  request({ url: address, method: "POST", headers, body: JSON.stringify(event), timeout: 30_000 }).catch(
    () => {},
  );
}

function isCrashReportAllowed(): boolean {
  return (
    !isOn("isDisableCrashReport") && ConfigService.getReaderConfig("latestVersion") === AppConfig.version
  );
}

/** Returns the event if it should be sent, otherwise null. Network errors are not reported, since they are no bugs. */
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
