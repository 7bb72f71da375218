// The way to the device host: where it is, and how to ask it for a service.

import type { Boot, Failure } from "./hostProtocol";

export interface HostAccess {
  address: string;
  key: string;
  boot: Boot;
}

declare global {
  // Set in the page's head, before the app's script runs.
  var veldoHost: HostAccess;
}

/** Why the device could not do something. `code` tells "it is not there" from "I could not look". */
export class DeviceError extends Error {
  readonly code: Failure["code"];

  constructor(failure: Failure) {
    super(failure.message);
    this.name = "DeviceError";
    this.code = failure.code;
  }
}

export function host(): HostAccess {
  return globalThis.veldoHost;
}

export interface CallOptions {
  body?: BodyInit;
  signal?: AbortSignal;
}

/** Asks for a service and gives its reply as it comes. With a body, the data travel in the head. */
export async function callHostRaw(name: string, data: object, options: CallOptions = {}): Promise<Response> {
  const { address, key, boot } = host();
  const headers: Record<string, string> = { "x-veldo-key": key, "x-veldo-page": boot.pageId };
  const text = JSON.stringify(data);
  if (options.body !== undefined) headers["x-veldo-data"] = encodeURIComponent(text);
  const request = { method: "POST", headers, body: options.body ?? text, signal: options.signal };
  const reply = await fetch(`${address}/api/${name}`, request).catch((error: Error) => {
    if (error.name === "AbortError") throw error;
    throw new DeviceError({ code: "unreachable", message: "The device host does not answer" });
  });
  if (reply.headers.has("x-veldo-failure")) throw new DeviceError(await reply.json());
  if (!reply.ok) throw new DeviceError({ code: "denied", message: await reply.text() });
  return reply;
}

export async function callHost<T>(name: string, data: object, options?: CallOptions): Promise<T> {
  const reply = await callHostRaw(name, data, options);
  return reply.json();
}
