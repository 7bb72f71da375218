// Requests to servers outside, from a phone. What `http.ts` promises holds here too.

import { fetch } from "expo/fetch";
import { File, UploadType } from "expo-file-system";
import { DeviceError } from "../deviceError";
import type { HttpReplyHead, TransferProgress } from "../host/hostProtocol";
import { joinBytes } from "../joinBytes";
import { refuseFlood } from "../largest";
import { cacheDirectory, ownAddress, readableAddress } from "../storage/addresses.native";
import { piecesOf } from "../storage/fileBytes.native";
import { writeWhole } from "../storage/wholeFiles.native";
import type { FileForm, HttpReply, HttpRequest, UploadRequest } from "./http";
import { askingForNetwork } from "./localNetwork.native";
import { multipart } from "./multipart";
import { type Asked, afterRedirect, MOST_REDIRECTS } from "./redirects";

type Reply = Awaited<ReturnType<typeof fetch>>;

export const request = (wanted: HttpRequest): Promise<HttpReply> => askingForNetwork(() => ask(wanted));

async function ask(wanted: HttpRequest): Promise<HttpReply> {
  const { timeout = 0, signal } = wanted;
  const stop = new AbortController();
  const end = () => stop.abort();
  if (signal?.aborted) end();
  signal?.addEventListener("abort", end);
  let isLate = false;
  const tooLate = () => {
    isLate = true;
    end();
  };
  const timer = timeout > 0 ? setTimeout(tooLate, timeout) : undefined;
  try {
    const { reply, url } = await follow(wanted, stop.signal);
    const bytes = () => wholeBody(reply, wanted);
    const text = async () => new TextDecoder().decode(await bytes());
    return {
      status: reply.status,
      statusText: reply.statusText,
      headers: headersOf(reply.headers),
      url: reply.url || url,
      text,
      json: async () => JSON.parse(await text()),
      bytes,
      // Asking for it begins the reading, which the others then could not do.
      get stream() {
        return reply.body;
      },
    };
  } catch (error) {
    if (error instanceof DeviceError) throw error;
    if (signal?.aborted) throw abortError(error);
    if (isLate)
      throw new DeviceError({ code: "timeout", message: "The server did not answer in time" }, error);
    throw unreachable(error);
  } finally {
    clearTimeout(timer);
  }
}

/** Ends with the signal, also when the system has not noticed that the connection is gone. */
export async function* piecesOfBody(
  body: ReadableStream<Uint8Array> | null,
  signal?: AbortSignal,
): AsyncGenerator<Uint8Array> {
  const reader = body?.getReader();
  if (!reader) return;
  let giveUp = () => {};
  const givenUp = new Promise<never>((_, reject) => {
    giveUp = () => reject(abortError(undefined));
  });
  givenUp.catch(() => {});
  if (signal?.aborted) giveUp();
  signal?.addEventListener("abort", giveUp);
  try {
    for (;;) {
      const { value } = await Promise.race([reader.read(), givenUp]);
      if (!value) return;
      yield value;
    }
  } finally {
    signal?.removeEventListener("abort", giveUp);
    // The rest may not be wanted, and would go on arriving.
    reader.cancel().catch(() => {});
  }
}

/**
 * Only the stream of a reply fails when the connection breaks or the request is given up; its other methods would wait
 * forever. On Android a reply that breaks off ends like a whole one, but is too short.
 */
async function wholeBody(reply: Reply, { method, signal }: HttpRequest): Promise<Uint8Array<ArrayBuffer>> {
  const pieces: Uint8Array[] = [];
  let length = 0;
  try {
    for await (const piece of piecesOfBody(reply.body, signal)) {
      length += piece.length;
      refuseFlood(length);
      pieces.push(piece);
    }
  } catch (error) {
    if (error instanceof DeviceError) throw error;
    throw signal?.aborted ? abortError(error) : unreachable(error);
  }
  const body = joinBytes(pieces);
  // An encoded body has another length than its content, and the reply to HEAD names one that does not come.
  const told = reply.headers.get("content-encoding") ? 0 : Number(reply.headers.get("content-length"));
  if (told && body.length !== told && method !== "HEAD") throw endedEarly();
  return body;
}

async function follow(wanted: HttpRequest, signal: AbortSignal) {
  const { url, method = "GET", headers = {}, body, followRedirects = true } = wanted;
  let asked: Asked = { url, method, headers, hasBody: !!body };
  for (let turn = 0; turn <= MOST_REDIRECTS; turn++) {
    if (!/^https?:\/\//i.test(asked.url))
      throw new DeviceError({ code: "denied", message: "Only http and https" });
    const reply = await fetch(asked.url, {
      method: asked.method,
      headers: asked.headers,
      body: asked.hasBody ? body : undefined,
      redirect: "manual",
      credentials: "omit",
      signal,
    });
    const next = followRedirects && afterRedirect(asked, reply.status, reply.headers.get("location"));
    if (!next) return { reply, url: asked.url };
    await reply.body?.cancel();
    asked = next;
  }
  throw new DeviceError({ code: "unreachable", message: "Too many redirects" });
}

/**
 * Sends a file as the body of a request, without holding it in memory. The system follows redirects here, and takes all
 * headers but `Authorization` along: no other one may hold a key.
 */
export async function uploadFile(from: string, wanted: UploadRequest): Promise<HttpReply> {
  const { body, ...head } = await upload(from, wanted);
  return {
    ...head,
    text: async () => body,
    json: async () => JSON.parse(body),
    bytes: async () => new TextEncoder().encode(body),
    stream: null,
  };
}

/** Posts a file as a part of a form and tells how far it is, for a reply that is a short text. */
export async function uploadForm(
  { file, fields, onProgress }: FileForm,
  wanted: Pick<HttpRequest, "url" | "headers" | "signal">,
): Promise<HttpReplyHead & { text: string }> {
  const form = { field: "file", filename: file.name, type: file.type, fields };
  const { body, ...head } = await upload(file.path, { ...wanted, method: "POST", form }, onProgress);
  return { ...head, text: body };
}

let uploads = 0;

async function upload(
  from: string,
  { url, method = "PUT", headers, signal, range, form }: UploadRequest,
  onProgress?: (progress: TransferProgress) => void,
): Promise<HttpReplyHead & { body: string }> {
  const source = await readableAddress(from);
  const { type, ...around } = form ? multipart(form) : { type: "", before: "", after: "" };
  uploads += 1;
  // The system sends whole files: a stretch of one, or a form around it, is laid into a file of its own first.
  const composed = range || form ? `${cacheDirectory}temp/upload-${Date.now()}-${uploads}` : null;
  if (composed) {
    await writeWhole(composed, async (part) => {
      part.write(around.before);
      for await (const piece of piecesOf(source, range?.offset, range?.length))
        part.write(piece, { append: true });
      part.write(around.after, { append: true });
    });
  }
  const sent = new File(composed ? ownAddress(composed) : source);
  const send = async () =>
    sent.upload(url, {
      httpMethod: method as "POST" | "PUT" | "PATCH",
      uploadType: UploadType.BINARY_CONTENT,
      // In the background iOS would wait for a server that has gone, and never fail.
      sessionType: "foreground",
      headers: { ...headers, ...(type && { "content-type": type }) },
      onProgress: ({ bytesSent, totalBytes }) => onProgress?.({ done: bytesSent, total: totalBytes }),
      signal,
    });
  try {
    const reply = await askingForNetwork(() =>
      send().catch((error) => {
        throw signal?.aborted ? abortError(error) : unreachable(error);
      }),
    );
    return { ...reply, statusText: "", headers: lowerCased(reply.headers), url };
  } finally {
    if (composed && sent.exists) sent.delete();
  }
}

function headersOf(headers: Headers): Record<string, string> {
  const all: Record<string, string> = {};
  headers.forEach((value, name) => {
    all[name.toLowerCase()] = value;
  });
  return all;
}

const lowerCased = (headers: Record<string, string>): Record<string, string> =>
  Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));

function abortError(cause: unknown): Error {
  return Object.assign(new Error("The request was given up", { cause }), { name: "AbortError" });
}

export const endedEarly = () =>
  new DeviceError({ code: "unreachable", message: "The connection ended early" });

function unreachable(cause: unknown): DeviceError {
  const message = cause instanceof Error ? cause.message : String(cause);
  return new DeviceError({ code: "unreachable", message }, cause);
}
