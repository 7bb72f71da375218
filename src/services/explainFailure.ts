// Tells in the user's language who did not do what was asked, and what the user can do about it. What a server or the
// system itself says is for the log: it is English, or the language of its makers.

import { DeviceError } from "@/device/deviceError";
import { networkFailure } from "@/kit/account/serverReply";
import { CloudConfig } from "@/kit/config/cloudConfig";
import { DriveError, type DriveTrouble } from "@/kit/drives/driveClient";
import { Refusal } from "@/kit/util/refusal";
import { i18n } from "@/locales/i18n";
import { refusalText, ServerRefusal } from "./account/sessionClient";

/** Text keys. */
const texts = {
  silent: "{{name}} cannot be reached. Please check the address and your network.",
  login: "{{name}} does not accept the login. Please check the password or key.",
  driveLogin:
    "{{name}} does not accept the login. Please check the username and password, or authorize it again in the settings.",
  quota: "{{name}} reports that your quota or credit is used up. Please check your account there.",
  busy: "{{name}} takes no more requests at the moment. Please try again later.",
  broken: "{{name}} is out of order at the moment. Please try again later.",
  refused: "{{name}} refuses the request ({{code}}). Please check the key and the other details.",
  useless: "{{name}} gives no usable answer. Please check the address and the other details.",
  full: "{{name}} has no space left. Please delete something there.",
};

const driveTexts: Record<DriveTrouble, string> = {
  refused: texts.driveLogin,
  unreachable: texts.silent,
  full: texts.full,
  busy: texts.busy,
  missing: texts.useless,
  unavailable: "This kind of data source is not available on this device.",
  other: texts.useless,
};

/** "denied" are addresses that the device does not ask, such as its own. */
const noAnswer: ReadonlySet<DeviceError["code"]> = new Set(["unreachable", "timeout", "denied"]);

const statusTexts: Record<number, string> = {
  401: texts.login,
  402: texts.quota,
  403: texts.login,
  404: texts.useless,
  429: texts.busy,
  // DeepL's own.
  456: texts.quota,
};

/** `name` is who was asked, as the user knows them. */
export function explainFailure(name: string, error: unknown): string {
  if (error instanceof ServerRefusal) return refusalText("Operation failed", error.reply);
  const code = error instanceof Refusal ? error.status : "";
  return i18n.t(textFor(error), { name, code });
}

/** For an address of the makers'. One server can be all of theirs, and the user knows it as the account server. */
export function explainOutage(url: string, error: unknown): string {
  const isAccountServer = [CloudConfig.cloudUrl, CloudConfig.cloudCNUrl].some((own) => url.startsWith(own));
  const isSilent = error instanceof DeviceError && noAnswer.has(error.code);
  const failure = isAccountServer && isSilent ? new ServerRefusal(networkFailure()) : error;
  return explainFailure(url.replace(/^\w+:\/\//, "").replace(/\/.*/, ""), failure);
}

function textFor(error: unknown): string {
  if (error instanceof DriveError) return error.advice ?? driveTexts[error.trouble];
  if (error instanceof Refusal) {
    const { status } = error;
    if (typeof status === "string") return texts.refused;
    return statusTexts[status] ?? (status >= 500 ? texts.broken : texts.refused);
  }
  if (!(error instanceof DeviceError)) return ownReason(error, texts.useless);
  return noAnswer.has(error.code) ? texts.silent : ownReason(error, "Operation failed");
}

/** The app's own failures have a text key for their message. Of what the system says, nothing is shown but `otherwise`. */
export const ownReason = (error: unknown, otherwise: string): string =>
  error instanceof Error && i18n.knows(error.message) ? error.message : otherwise;
