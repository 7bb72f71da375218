// Requests to servers outside, without a browser's limits: any method, header and host. A reply with any status is a
// reply; a `DeviceError` ("unreachable", "timeout") means that there was none.

import { callHostRaw } from "../host/host";
import { followProgress } from "../host/hostProgress";
import type { HttpReplyHead, HttpRequestHead, TransferProgress, UploadShape } from "../host/hostProtocol";
import { joinBytes } from "../joinBytes";
import { refuseFlood } from "../largest";
import { multipart } from "./multipart";

export interface HttpRequest {
  url: string;
  method?: string;
  headers?: Record<string, string>;
  body?: string | Uint8Array<ArrayBuffer> | FormData | Blob;
  /** Milliseconds to wait for an answer; 0, the default, waits as long as it takes. */
  timeout?: number;
  followRedirects?: boolean;
  signal?: AbortSignal;
}

export interface HttpReply extends HttpReplyHead {
  text: () => Promise<string>;
  json: () => Promise<unknown>;
  bytes: () => Promise<Uint8Array>;
  /** The body as it arrives, for streamed answers. */
  stream: ReadableStream<Uint8Array> | null;
}

export async function request(wanted: HttpRequest): Promise<HttpReply> {
  // A form's own content type carries the boundary that its parts are separated by.
  const form = wanted.body instanceof FormData ? new Response(wanted.body) : null;
  const headers = {
    ...wanted.headers,
    ...(form && { "content-type": form.headers.get("content-type") ?? "" }),
  };
  const head: HttpRequestHead = {
    url: wanted.url,
    method: wanted.method ?? "GET",
    headers,
    timeout: wanted.timeout ?? 0,
    followRedirects: wanted.followRedirects ?? true,
  };
  const body = form ? await form.blob() : ((wanted.body as Exclude<HttpRequest["body"], FormData>) ?? "");
  const isOnce = !["GET", "HEAD", "PROPFIND"].includes(head.method);
  const reply = await callHostRaw("http/request", head, { body, signal: wanted.signal, isOnce });
  return readReply(reply);
}

export interface FileBody {
  /** Only this stretch of the file. */
  range?: { offset: number; length: number };
  /** As the last part of a multipart form, after its text fields. */
  form?: { field: string; filename: string; type?: string; fields?: Record<string, string> };
}

export type UploadRequest = Pick<HttpRequest, "url" | "method" | "headers" | "signal"> & FileBody;

/** Sends a file as the body of a request, without holding it in memory. A redirect is not followed. */
export async function uploadFile(from: string, wanted: UploadRequest): Promise<HttpReply> {
  return readReply(await startUpload("http/upload", from, wanted));
}

function startUpload(service: string, from: string, wanted: UploadRequest): Promise<Response> {
  const { url, method = "PUT", signal, range = { offset: 0, length: Number.MAX_SAFE_INTEGER } } = wanted;
  const { type, ...around } = wanted.form ? multipart(wanted.form) : { type: "", before: "", after: "" };
  const headers = { ...wanted.headers, ...(type && { "content-type": type }) };
  const shape: UploadShape = { ...range, ...around };
  return callHostRaw(service, { url, method, headers, from, ...shape }, { signal, isOnce: true });
}

export interface FormFile {
  path: string;
  /** As the receiver is told. */
  name: string;
  type: string;
}

/** A form of texts and the field "file". */
export interface FileForm {
  file: FormFile;
  fields: Record<string, string>;
  onProgress?: (progress: TransferProgress) => void;
}

/** Posts a file as a part of a form and tells how far it is, for a reply that is a short text. */
export async function uploadForm(
  { file, fields, onProgress }: FileForm,
  wanted: Pick<HttpRequest, "url" | "headers" | "signal">,
): Promise<HttpReplyHead & { text: string }> {
  const form = { field: "file", filename: file.name, type: file.type, fields };
  const reply = await startUpload("http/uploadWithProgress", file.path, { ...wanted, method: "POST", form });
  return followProgress(reply, onProgress);
}

function readReply(reply: Response): HttpReply {
  const head: HttpReplyHead = JSON.parse(decodeURIComponent(reply.headers.get("x-veldo-head") ?? "{}"));
  const bytes = () => wholeBody(reply);
  const text = async () => new TextDecoder().decode(await bytes());
  return { ...head, text, json: async () => JSON.parse(await text()), bytes, stream: reply.body };
}

async function wholeBody(reply: Response): Promise<Uint8Array<ArrayBuffer>> {
  const reader = reply.body?.getReader();
  const pieces: Uint8Array[] = [];
  let length = 0;
  try {
    for (let part = await reader?.read(); part?.value; part = await reader?.read()) {
      length += part.value.length;
      refuseFlood(length);
      pieces.push(part.value);
    }
  } catch (error) {
    await reader?.cancel().catch(() => {});
    throw error;
  }
  return joinBytes(pieces);
}
