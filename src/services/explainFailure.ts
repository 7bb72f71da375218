// Error messages in the user's language: who has failed, and what the user can do. The original message of a server or
// of the system is not translated, so it only goes to the log.

import { DeviceError } from "@/device/deviceError";
import { networkFailure } from "@/kit/account/serverReply";
import { CloudConfig } from "@/kit/config/cloudConfig";
import { DriveError, type DriveTrouble, TOO_MUCH } from "@/kit/drives/driveClient";
import { Refusal, type RefusalReason, reasonOf } from "@/kit/util/refusal";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { refusalText, ServerRefusal } from "./account/sessionClient";

const texts = {
  unreachable: "{{name}} cannot be reached. Please check the address and your network.",
  login: "{{name}} does not accept the login. Please check the password or key.",
  driveLogin:
    "{{name}} does not accept the login. Please check the username and password, or authorize it again in the settings.",
  quota: "{{name}} reports that your quota or credit is used up. Please check your account there.",
  busy: "{{name}} takes no more requests at the moment. Please try again later.",
  outOfOrder: "{{name}} is out of order at the moment. Please try again later.",
  refused: "{{name}} refuses the request ({{code}}). Please check the key and the other details.",
  unusable: "{{name}} gives no usable answer. Please check the address and the other details.",
  full: "{{name}} has no space left. Please delete something there.",
} as const satisfies Record<string, TextKey>;

const driveTexts: Record<DriveTrouble, TextKey> = {
  refused: texts.driveLogin,
  unreachable: texts.unreachable,
  full: texts.full,
  busy: texts.busy,
  missing: texts.unusable,
  unavailable: "This kind of data source is not available on this device.",
  other: texts.unusable,
};

/** "denied": the device does not connect to this address, for example because it is its own. */
const noAnswer: ReadonlySet<DeviceError["code"]> = new Set(["unreachable", "timeout", "denied"]);

const refusalTexts: Record<RefusalReason, TextKey> = {
  login: texts.login,
  quota: texts.quota,
  busy: texts.busy,
  region: "{{name}} is not available in your country or region.",
  model: "{{name}} has no model of this name. Please check the name.",
  inactive: "{{name}} is not activated in your account there. Please activate it and try again.",
  tooLong: "The text is too long for {{name}}.",
  outOfOrder: texts.outOfOrder,
  missing: texts.unusable,
  other: texts.refused,
};

/** `name` is the name of the service or server, as the user knows it. */
export function explainFailure(name: string, error: unknown): string {
  if (error instanceof ServerRefusal) return refusalText("Operation failed", error.reply);
  const code = error instanceof Refusal ? error.status : "";
  return i18n.t(textFor(error), { name, code });
}

/** For requests to the makers' servers. In most builds they are all one server, which the user knows as the account server. */
export function explainOutage(url: string, error: unknown): string {
  const isAccountServer = [CloudConfig.cloudUrl, CloudConfig.cloudCNUrl].some((own) => url.startsWith(own));
  const isUnreachable = error instanceof DeviceError && noAnswer.has(error.code);
  const failure = isAccountServer && isUnreachable ? new ServerRefusal(networkFailure()) : error;
  return explainFailure(url.replace(/^\w+:\/\//, "").replace(/\/.*/, ""), failure);
}

function textFor(error: unknown): TextKey {
  if (error instanceof DriveError) return error.advice ?? driveTexts[error.trouble];
  if (error instanceof Refusal) return refusalTexts[reasonOf(error)];
  if (!(error instanceof DeviceError)) return ownReason(error, texts.unusable);
  if (error.code === "tooLarge") return TOO_MUCH;
  return noAnswer.has(error.code) ? texts.unreachable : ownReason(error, "Operation failed");
}

/** The error's message if it is one of the app's texts, else `otherwise`: other messages are not translated. */
export const ownReason = (error: unknown, otherwise: TextKey): TextKey =>
  error instanceof Error && i18n.knows(error.message) ? error.message : otherwise;
