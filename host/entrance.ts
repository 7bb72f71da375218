// How a page gets in. The secret of this start travels in the fragment of the printed address, which no request carries;
// the page keeps it for reloads and new tabs.

import { randomBytes, timingSafeEqual } from "node:crypto";
import { existsSync, rmSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import type { Boot } from "../src/device/host/hostProtocol";
import { replaceFile } from "./replaceFile";
import { whenFreeSync } from "./whenFree";

export const newSecret = (): string => randomBytes(24).toString("base64url");

export function isSecret(given: unknown, secret: string): boolean {
  const [actual, expected] = [Buffer.from(typeof given === "string" ? given : ""), Buffer.from(secret)];
  return actual.length === expected.length && timingSafeEqual(actual, expected);
}

export const entranceOf = (origin: string, secret: string): string => `${origin}/#key=${secret}`;

/**
 * A file that leads a browser to the address: other users can list a command line, but cannot read this. It lies in the
 * home folder, because browsers from the snap store see neither hidden folders nor /tmp.
 */
const doorOf = (origin: string): string => join(homedir(), `veldo-reader-${new URL(origin).port}.html`);

/** For the host, once a page is in, and when it ends. */
export function removeDoor(origin: string): void {
  const file = doorOf(origin);
  try {
    if (existsSync(file)) whenFreeSync(() => rmSync(file, { force: true }));
  } catch (error) {
    // Its key ends with this host.
    console.error("This file is no longer needed and could not be removed:", file, error);
  }
}

export function writeDoor(entrance: string): string {
  const file = doorOf(entrance);
  const link = `<a href="${entrance}">Veldo Reader</a>`;
  replaceFile(file, `<!DOCTYPE html><meta http-equiv="refresh" content="0;url=${entrance}">${link}`);
  return file;
}

/** The large items follow the JSON as they are: quoting megabytes and reading them back would hold up every start. */
export function packBoot({ objects, ...rest }: Boot): string {
  const parts = Object.entries(objects).flatMap(([name, lines]) => [JSON.stringify(name), lines]);
  return [JSON.stringify(rest), ...parts].join("\x1e");
}

/** Runs in the page, where it knows nothing else of this file. */
export function unpackBoot(text: string): Boot {
  const [head = "", ...parts] = text.split("\x1e");
  const objects = Object.create(null);
  for (let at = 0; at < parts.length; at += 2) objects[JSON.parse(parts[at] ?? "")] = parts[at + 1];
  return Object.assign(JSON.parse(head), { objects });
}

/** The settings are there before the app's first line runs: this request holds the page until it is answered. */
export const startScript = `<script>(() => {
  const given = () => /^#key=([\\w-]+)$/.exec(location.hash)?.[1];
  const keys = [given(), localStorage.getItem("veldo-key")].filter(Boolean);
  if (given()) history.replaceState(null, "", location.pathname + location.search);
  addEventListener("hashchange", (event) => {
    if (!event.newURL.includes("#key=")) return;
    history.replaceState(null, "", event.newURL);
    location.reload();
  });
  const take = sessionStorage.getItem("veldo-take-over");
  sessionStorage.removeItem("veldo-take-over");
  globalThis.veldoHost = { address: location.origin, key: "", boot: { owned: false, texts: {}, objects: {}, late: {}, system: {} } };
  for (const key of keys) {
    const request = new XMLHttpRequest();
    request.open("POST", "/api/boot" + (take ? "?take" : ""), false);
    request.setRequestHeader("x-veldo-key", key);
    request.send();
    if (request.status !== 200) continue;
    localStorage.setItem("veldo-key", key);
    Object.assign(veldoHost, { key, boot: (${unpackBoot})(request.responseText) });
    break;
  }
})();</script>`;
