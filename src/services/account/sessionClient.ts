// What the wrappers of the account server's clients share: one client of a kind for each session, and what the user
// is told when the server refuses.

import type { ItemStore, TokenStore } from "@/kit/account/baseRequest";
import { networkFailure, type ServerReply } from "@/kit/account/serverReply";
import type { ServerRegion } from "@/kit/config/cloudConfig";
import { ConfigService } from "@/kit/settings/configService";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { type ToastOptions, toast } from "../toast";
import { TokenService } from "../tokenService";
import { getServerRegion } from "./serverRegion";
import { handleExitApp, registerExitAppCallback } from "./session";

/** The client is made at its first use, for the region of that moment, and dropped when the session ends. */
export function sessionClient<Client>(
  Kind: new (tokens: TokenStore, items: ItemStore, region: ServerRegion) => Client,
): { get: () => Client; reset: () => void } {
  let client: Client | null = null;
  const reset = () => {
    client = null;
  };
  registerExitAppCallback(reset);
  return {
    get: () => {
      client ??= new Kind(TokenService, ConfigService, getServerRegion());
      return client;
    },
    reset,
  };
}

/** The account server answered with an error code. */
export class ServerRefusal extends Error {
  constructor(readonly reply: ServerReply) {
    super(`${reply.code} ${reply.msg}`);
    this.name = "ServerRefusal";
  }
}

/**
 * The server's reason in the user's language. In place of one that has no translation, such as another version's, stands
 * the reply's code after `failure`.
 */
export function refusalText(
  failure: TextKey,
  { code, msg, wording }: Pick<ServerReply, "code" | "msg" | "wording">,
): string {
  if (wording && i18n.knows(wording.text)) return i18n.t(wording.text, wording.values);
  if (i18n.knows(msg)) return i18n.t(msg);
  return `${i18n.t(failure)}: ${code}\n${i18n.t("Please try again later, or ask whoever runs the account server.")}`;
}

/** When the server is unreachable, several requests can fail at once: they share one toast. */
export function showFailure(failure: TextKey, reply: ServerReply, options?: ToastOptions): void {
  const isAway = reply.msg === networkFailure().msg;
  if (isAway && options?.id) toast.dismiss(options.id);
  toast.error(refusalText(failure, reply), isAway ? { id: "accountServerAway" } : options);
}

/** Returns the reply. A 401 also ends the session; any other error is shown. */
export function reported<Reply extends ServerReply>(
  reply: Reply,
  failure: TextKey,
  options?: ToastOptions,
): Reply {
  if (reply.code === 401) {
    if (options?.id) toast.dismiss(options.id);
    handleExitApp().catch((error) => console.error("The session could not be ended", error));
  } else if (reply.code !== 200) {
    showFailure(failure, reply, options);
  }
  return reply;
}
