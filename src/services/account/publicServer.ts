// Plain requests to the makers' public server. They need no account, and fail when the server does not answer or
// refuses.

import { getLocales } from "expo-localization";
import { request } from "@/device/network/http";
import { buildSettings } from "@/kit/config/buildSettings";
import { AppConfig } from "../appConfig";
import { TokenService } from "../tokenService";
import { getPublicUrl } from "./serverRegion";

/** Milliseconds; enough for a slow connection. */
const WAITING_TIME = 30_000;

/** The server answered with an error status. */
export class RequestError extends Error {
  constructor(readonly status: number) {
    super(`Request failed with status code ${status}`);
    this.name = "RequestError";
  }
}

export const getUpdateInfo = (): Promise<unknown> => readFeed("/api/update_mobile");
export const getStableUpdateInfo = (): Promise<unknown> => readFeed("/api/update_mobile_stable");

/** How many notices the user has not read yet: {result, unread}. */
export async function getNotification(): Promise<unknown> {
  return post("/api/get_notification", { device_uuid: await TokenService.getFingerprint() });
}

export interface AnswerReport {
  answer: string;
  question: string;
  reason: string;
  user_id: string;
}

/** Reports a bad answer of an AI. */
export const llmReport = (report: AnswerReport): Promise<unknown> => post("/api/llm_report", report);

function readFeed(path: string): Promise<unknown> {
  const language = getLocales()[0]?.languageTag ?? "";
  return ask(`${getPublicUrl()}${path}?name=${language}&version=${AppConfig.version}&platform=android`);
}

/** Notices and reports go to the global server, wherever the user is. */
function post(path: string, content: object): Promise<unknown> {
  return ask(buildSettings.publicUrl + path, JSON.stringify(content));
}

async function ask(url: string, body?: string): Promise<unknown> {
  const sent =
    body === undefined ? {} : { method: "POST", body, headers: { "content-type": "application/json" } };
  const reply = await request({ url, timeout: WAITING_TIME, ...sent });
  if (reply.status < 200 || reply.status > 299) throw new RequestError(reply.status);
  return reply.json();
}
