// Requests to servers outside, without a browser's limits: any method, header and host. A reply with any status is a
// reply; a `DeviceError` ("unreachable", "timeout") means that there was none.

import { callHostRaw } from "./host";
import type { HttpReplyHead, HttpRequestHead, TransferProgress } from "./hostProtocol";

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
  const reply = await callHostRaw("http/request", head, { body, signal: wanted.signal });
  return readReply(reply);
}

/** Sends a file as the body of a request. */
export async function uploadFile(from: string, wanted: Omit<HttpRequest, "body">): Promise<HttpReply> {
  const head = {
    method: "PUT",
    headers: {},
    timeout: 0,
    followRedirects: true,
    ...wanted,
    signal: undefined,
  };
  return readReply(await callHostRaw("http/upload", { ...head, from }, { signal: wanted.signal }));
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

/** Posts a file as a part of a form. */
export async function uploadForm(form: FileForm, wanted: Omit<HttpRequest, "body">): Promise<HttpReply> {
  const body = new FormData();
  for (const [name, value] of Object.entries(form.fields)) body.append(name, value);
  const content = await (await callHostRaw("files/read", { path: form.file.path })).blob();
  body.append("file", new Blob([content], { type: form.file.type }), form.file.name);
  form.onProgress?.({ done: 0, total: content.size });
  return request({ ...wanted, method: "POST", body });
}

function readReply(reply: Response): HttpReply {
  const head: HttpReplyHead = JSON.parse(decodeURIComponent(reply.headers.get("x-veldo-head") ?? "{}"));
  return {
    ...head,
    text: () => reply.text(),
    json: () => reply.json(),
    bytes: async () => new Uint8Array(await reply.arrayBuffer()),
    stream: reply.body,
  };
}
