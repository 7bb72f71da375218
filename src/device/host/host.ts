// The way to the device host: where it is, and how to ask it for a service.

import { DeviceError } from "../deviceError";
import { libraryAccess } from "../storage/libraryAccess";
import type { Boot } from "./hostProtocol";

export interface HostAccess {
  address: string;
  key: string;
  boot: Boot;
}

declare global {
  // Set in the page's head, before the app's script runs.
  var veldoHost: HostAccess;
}

export function host(): HostAccess {
  return globalThis.veldoHost;
}

export interface CallOptions {
  body?: BodyInit;
  signal?: AbortSignal;
  /** Not idempotent: the request is not repeated after a connection error. */
  isOnce?: boolean;
}

/** Calls a service and returns the raw response. If there is a body, the data are sent in a header. */
export async function callHostRaw(name: string, data: object, options: CallOptions = {}): Promise<Response> {
  const { address, key, boot } = host();
  const headers: Record<string, string> = { "x-veldo-key": key, "x-veldo-page": boot.pageId };
  const text = JSON.stringify(data);
  if (options.body !== undefined) headers["x-veldo-data"] = encodeURIComponent(text);
  const request = { method: "POST", headers, body: options.body ?? text, signal: options.signal };
  const reply = await send(`${address}/api/${name}`, request, options.isOnce ? [] : pauses);
  if (reply.headers.has("x-veldo-failure")) throw new DeviceError(await reply.json());
  if (!reply.ok) throw new DeviceError({ code: "denied", message: await reply.text() });
  return reply;
}

/** Milliseconds before each retry. By the first one the page knows whether its host has ended. */
const pauses = [100, 500, 1_500];

/** When the network changes, browsers abort all pending requests, even those to localhost. They are repeated. */
async function send(url: string, request: RequestInit, [pause, ...later]: number[]): Promise<Response> {
  if (libraryAccess() === "lost") throw noAnswer();
  try {
    return await fetch(url, request);
  } catch (error) {
    if (request.signal?.aborted) throw error;
    if (pause === undefined) throw noAnswer(error);
    await new Promise((done) => setTimeout(done, pause));
    return send(url, request, later);
  }
}

export const noAnswer = (cause?: unknown) =>
  new DeviceError({ code: "unreachable", message: "The device host does not answer" }, cause);

/** Calls a service synchronously, which blocks the page. */
export function callHostNow<T>(name: string, data: object): T {
  const { address, key, boot } = host();
  if (libraryAccess() === "lost") throw noAnswer();
  const request = new XMLHttpRequest();
  request.open("POST", `${address}/api/${name}`, false);
  request.setRequestHeader("x-veldo-key", key);
  request.setRequestHeader("x-veldo-page", boot.pageId);
  try {
    request.send(JSON.stringify(data));
  } catch (error) {
    throw noAnswer(error);
  }
  const reply = request.responseText;
  if (request.getResponseHeader("x-veldo-failure")) throw new DeviceError(JSON.parse(reply));
  if (request.status !== 200) throw new DeviceError({ code: "denied", message: reply });
  return JSON.parse(reply);
}

export async function callHost<T>(name: string, data: object, options?: CallOptions): Promise<T> {
  const reply = await callHostRaw(name, data, options);
  return reply.json();
}
