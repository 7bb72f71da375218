// Where answers come from: the account server, or the user's own model for the task.

import type { StreamEnd } from "@/kit/account/exchange";
import type { ChatMessage } from "@/kit/account/readerRequest";
import { isOn } from "@/kit/settings/setting";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { refusalText, reported } from "@/services/account/sessionClient";
import { useManagerStore } from "@/stores/managerStore";
import { type AiTask, modelOfTask, noModelTexts, readModel } from "./aiModels";
import type { Lack, Source } from "./answerCycle";
import { chatStream } from "./chatStream";
import { ThinkFilter } from "./thinkFilter";

const signedOut = "Please sign in to use this feature";
/** The account server's message when it has no model. Trying again won't help; a model of the user's own will. */
const noServerModel = "No language model is set up on this server.";
const endTexts = new Map<number, TextKey>([
  [500, "An error occurred while processing your request"],
  [20009, "You have reached the daily limit for this feature."],
]);

/** Texts go to the account server only for a user who has allowed it and is signed in. */
export const mayAskServer = (): boolean => !isOn("isDisableAI") && useManagerStore.getState().isAuthed;

export function fromServer(ask: (...wanted: Parameters<Source>) => Promise<StreamEnd>): Source {
  return async (onPiece, signal) => {
    if (isOn("isDisableAI")) return askForLeave();
    if (!mayAskServer()) return lacking("account", signedOut);
    const filter = new ThinkFilter();
    const end = await ask(({ text }) => onPiece({ text: filter.take(text) }), signal);
    onPiece({ text: filter.end() });
    if (end.done || signal.aborted) return undefined;
    const { code = 500, msg = "" } = end;
    if (code === 401) {
      reported({ code, msg }, "Fetch failed, error code");
      return lacking("account", signedOut);
    }
    if (msg === noServerModel) return lacking("model", noServerModel);
    const text = endTexts.get(code);
    return text ? i18n.t(text) : refusalText("Fetch failed, error code", { ...end, code, msg });
  };
}

/** The sheet shows the reason with buttons to the right settings, so the user stays in the book until then. */
const lacking = (lack: Lack, reason: TextKey) => ({ lack, reason: i18n.t(reason) });

function askForLeave(): string {
  useManagerStore.getState().setCurrentSheet("allowThirdSheet");
  return i18n.t("AI features are switched off");
}

export function fromOwnModel(task: AiTask, messages: readonly ChatMessage[]): Source {
  return async (onPiece, signal) => {
    const record = modelOfTask(task);
    if (!record) return lacking("model", noModelTexts[task]);
    const model = await readModel(record);
    if (!model) return i18n.t("Failed to parse model configuration");
    const { endpoint, providerId, apiKey, modelId } = model;
    return (await chatStream(endpoint, providerId, apiKey, modelId, messages, onPiece, { signal })).failure;
  };
}
