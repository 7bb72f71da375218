// Calls to a service that the user has signed in to. Adds the token, and recognises the service's own error texts.

import { DriveAuthRequest, DriveDiscovery, type OAuthDrive } from "../../config/oauthConfig";
import { getMimeType } from "../../util/mimeTypes";
import { DriveError, type DriveTrouble, segmentsOf } from "../driveClient";
import { type DriveHttp, type DriveReply, statusError } from "../driveHttp";

export type Fields = Readonly<Record<string, string | number | boolean>>;

/** Errors that only the reply's body tells, or tells better than its status. */
export type Wordings = readonly (readonly [RegExp, DriveTrouble])[];

export interface ServiceCall {
  /** POST with a body, else GET. */
  method?: string;
  query?: Fields;
  headers?: Record<string, string>;
  json?: object;
  body?: string | FormData;
}

export class ServiceApi {
  constructor(
    private readonly http: DriveHttp,
    readonly headers: Record<string, string>,
    private readonly wordings: Wordings = [],
  ) {}

  async send(url: string, { method, query, headers, json, body }: ServiceCall = {}): Promise<DriveReply> {
    const reply = await this.http.send({
      url: query ? withQuery(url, query) : url,
      method: method ?? (json || body ? "POST" : "GET"),
      headers: { ...this.headers, ...(json && { "Content-Type": "application/json" }), ...headers },
      body: json ? JSON.stringify(json) : body,
      accept: "any",
      busyWords: this.busyWords,
    });
    return this.checked(reply);
  }

  async json(url: string, call?: ServiceCall): Promise<unknown> {
    return (await this.send(url, call)).json();
  }

  /** Sends only the given headers: the upload addresses that services issue often must not get the token. */
  async upload(from: string, wanted: Parameters<DriveHttp["upload"]>[1]): Promise<DriveReply> {
    const { busyWords } = this;
    return this.checked(await this.http.upload(from, { ...wanted, accept: "any", busyWords }));
  }

  private get busyWords(): RegExp | undefined {
    return this.wordings.find(([, trouble]) => trouble === "busy")?.[0];
  }

  private checked(reply: DriveReply): DriveReply {
    if (reply.status < 300) return reply;
    const body = reply.text();
    const { trouble, message } = statusError(reply.status, body);
    throw new DriveError(this.wordings.find(([words]) => words.test(body))?.[1] ?? trouble, message);
  }
}

export const bearer = (token: string) => ({ Authorization: `Bearer ${token}` });

export const encodeFields = (fields: Fields): string =>
  Object.entries(fields)
    .map((pair) => pair.map(encodeURIComponent).join("="))
    .join("&");

export const withQuery = (url: string, query: Fields): string => `${url}?${encodeFields(query)}`;

/** Undefined when the service answers "not found". Any other failure is thrown on. */
export function unlessMissing<Result>(call: Promise<Result>): Promise<Result | undefined> {
  return call.catch((error) => {
    if (error instanceof DriveError && error.trouble === "missing") return undefined;
    throw error;
  });
}

/** For a field that every valid reply has. */
export function needed(value: string, what: string): string {
  if (!value) throw new DriveError("other", `The reply has no ${what}`);
  return value;
}

export const notFound = (remotePath: string) => new DriveError("missing", `File not found: ${remotePath}`);

/** Begins with a slash; the root is "/". */
export const absolutePath = (...paths: string[]): string => `/${segmentsOf(...paths).join("/")}`;

/** The names of the folders that lead to a file, and its own. */
export function placeOf(...paths: string[]): { folder: string[]; name: string } {
  const folder = segmentsOf(...paths);
  return { name: folder.pop() ?? "", folder };
}

export const mimeTypeOf = (name: string): string =>
  getMimeType(name.slice(name.lastIndexOf(".") + 1)) ?? "application/octet-stream";

/** Empty when the text is no time. */
export const isoTimeOf = (seconds: string): string => new Date(Number(seconds || NaN) * 1_000).toJSON() ?? "";

export function authUrlOf(drive: OAuthDrive, redirectUri: string, more: Fields = {}): string {
  const { clientId, responseType, extraParams } = DriveAuthRequest[drive];
  const query = { response_type: responseType, client_id: clientId, redirect_uri: redirectUri };
  return withQuery(DriveDiscovery[drive].authorizationEndpoint, { ...query, ...extraParams, ...more });
}
