// How a page gets in. The secret of this start travels in the fragment of the printed address, which no request carries;
// the page keeps it for reloads and new tabs. A page that outlives its host learns the next one's secret with a ticket.

import { createCipheriv, createHash, randomBytes, timingSafeEqual } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Boot } from "../src/device/host/hostProtocol";
import { replaceFile } from "./replaceFile";

export const newSecret = (): string => randomBytes(24).toString("base64url");

export function isSecret(given: unknown, secret: string): boolean {
  const [actual, expected] = [Buffer.from(typeof given === "string" ? given : ""), Buffer.from(secret)];
  return actual.length === expected.length && timingSafeEqual(actual, expected);
}

export const entranceOf = (origin: string, secret: string): string => `${origin}/#key=${secret}`;

/** The same for every start on a data folder. On a full disk it lasts for this start only. */
export function ticketOf(dataFolder: string): string {
  const file = join(dataFolder, "ticket");
  if (existsSync(file)) return readFileSync(file, "utf8");
  const ticket = newSecret();
  try {
    replaceFile(file, ticket);
  } catch {}
  return ticket;
}

/** Opens for a window of this origin only, as the answer to its question: nobody can pass it on, or keep it for later. */
export function sealed(secret: string, ticket: string, origin: string, challenge: string): Buffer {
  const start = randomBytes(12);
  const cipher = createCipheriv("aes-256-gcm", createHash("sha256").update(ticket).digest(), start);
  cipher.setAAD(Buffer.from(`${origin} ${challenge}`));
  return Buffer.concat([start, cipher.update(secret), cipher.final(), cipher.getAuthTag()]);
}

/** A file that leads a browser to the address. Other users can list a command line, but cannot read this. */
export function writeDoor(dataFolder: string, entrance: string): string {
  const file = join(dataFolder, "open.html");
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
  const [take, unsaved] = ["veldo-take-over", "veldo-unsaved"].map((name) => {
    const left = sessionStorage.getItem(name);
    sessionStorage.removeItem(name);
    return left;
  });
  globalThis.veldoHost = { address: location.origin, key: "", boot: { owned: false, texts: {}, objects: {}, late: {}, system: {} } };
  for (const key of keys) {
    const request = new XMLHttpRequest();
    request.open("POST", "/api/boot" + (take ? "?take" : ""), false);
    request.setRequestHeader("x-veldo-key", key);
    request.send(unsaved);
    if (request.status !== 200) continue;
    localStorage.setItem("veldo-key", key);
    Object.assign(veldoHost, { key, boot: (${unpackBoot})(request.responseText) });
    break;
  }
})();</script>`;
