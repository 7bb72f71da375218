// Downloads feeds, cover images and books from OPDS catalogues.

import { DeviceError } from "@/device/deviceError";
import { request } from "@/device/network/http";
import { files, type TransferProgress } from "@/device/storage/files";
import { Refusal } from "../util/refusal";
import { possibleAddresses, reachServer, urlBelow } from "../util/serverAddress";
import { type CatalogAuth, withCatalogAuth } from "./catalogAuth";
import { type OPDSFeed, parseOPDSFeed, searchTemplateIn } from "./feed";

/** Timeout in milliseconds without receiving any data. */
const IDLE_TIMEOUT = 45_000;

export async function fetchOPDSFeed(url: string, auth: CatalogAuth): Promise<OPDSFeed> {
  const reply = await fetchWithCatalogAuth(url, auth);
  return parseOPDSFeed(new TextDecoder().decode(reply.content), reply.url);
}

/**
 * Where a catalogue is whose address was typed without `http://`, or without "/opds", at which most servers have it. One
 * that is not found now may be there later: its address is only completed.
 */
export function findCatalog(auth: CatalogAuth): Promise<string> {
  const slash = auth.url.trim().endsWith("/") ? "/" : "";
  const find = (url: string) =>
    fetchOPDSFeed(url, { ...auth, url }).then(
      () => url,
      (error) => {
        if (error instanceof Refusal && error.status === 401) return url;
        throw error;
      },
    );
  return reachServer(auth.url, (address) =>
    find(address + slash).catch((error) => {
      if (error instanceof DeviceError) throw error;
      return find(urlBelow(address, "/opds"));
    }),
  ).catch(() => possibleAddresses(auth.url).at(-1) + slash);
}

export async function buildSearchUrl(
  { searchTemplate }: OPDSFeed,
  query: string,
  auth: CatalogAuth,
): Promise<string> {
  const described = searchTemplate.includes("searchTerms")
    ? ""
    : await fetchWithCatalogAuth(searchTemplate, auth)
        .then(({ content, url }) => searchTemplateIn(new TextDecoder().decode(content), url))
        .catch(() => "");
  return (described || searchTemplate).replace(
    /\{searchTerms\}|%7BsearchTerms%7D/g,
    encodeURIComponent(query.trim()),
  );
}

export async function fetchPicture(
  url: string,
  auth: CatalogAuth,
): Promise<{ bytes: Uint8Array; type: string }> {
  const { headers, content } = await fetchWithCatalogAuth(url, auth);
  return { bytes: content, type: headers["content-type"] || "image/jpeg" };
}

/** Downloads a book to a file with the extension that it should have. An incomplete file is deleted. */
export async function downloadBook(
  url: string,
  to: string,
  auth: CatalogAuth,
  report: (progress: TransferProgress) => void,
): Promise<void> {
  const reply = await whileAlive((signal, isAlive) =>
    withCatalogAuth(url, auth, (address, headers) =>
      files.download(address, to, {
        headers,
        signal,
        onProgress(progress) {
          isAlive();
          report(progress);
        },
      }),
    ),
  );
  check(reply);
  if (!(await isPageInstead(to, reply.headers["content-type"]))) return;
  await files.remove(to);
  throw new Error("The catalogue has sent a web page in place of the book");
}

/**
 * A shop or an expired login answers with a page of its own, which would pass for a book. The type alone does not tell:
 * scripts send books of any format as "text/html".
 */
async function isPageInstead(path: string, type = ""): Promise<boolean> {
  if (!/^text\/html\b/i.test(type) || /\.(x?html|xml)$/.test(path)) return false;
  const start = new TextDecoder().decode(await files.readBytes(path, 0, 1024));
  const markup = start.replace(/<!--[\s\S]*?(?:-->|$)/g, "");
  return /^\s*(?:<\?xml[^>]*>\s*)?<(?:!doctype html|html)[\s>]/i.test(markup);
}

async function fetchWithCatalogAuth(url: string, auth: CatalogAuth) {
  const reply = await whileAlive((signal) =>
    withCatalogAuth(url, auth, async (address, headers) => {
      const answer = await request({ url: address, headers, signal });
      return { ...answer, content: await answer.bytes() };
    }),
  );
  check(reply);
  return reply;
}

function check({ status, statusText }: { status: number; statusText: string }): void {
  if (status < 200 || status > 299) throw new Refusal(statusText, status);
}

async function whileAlive<Result>(
  work: (signal: AbortSignal, isAlive: () => void) => Promise<Result>,
): Promise<Result> {
  const silent = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const isAlive = () => {
    clearTimeout(timer);
    timer = setTimeout(() => silent.abort(), IDLE_TIMEOUT);
  };
  isAlive();
  try {
    return await work(silent.signal, isAlive);
  } catch (error) {
    throw silent.signal.aborted
      ? new DeviceError({ code: "timeout", message: "The server did not answer in time" })
      : error;
  } finally {
    clearTimeout(timer);
  }
}
