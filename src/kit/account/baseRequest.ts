// What the three clients of the account server share: the session's tokens and their renewal, the headers, and one
// queue. No failure escapes; it comes back as a reply. Tokens are read from their store for every request, so no
// client can go on with one that has been replaced.

import * as v from "valibot";
import type { FileForm } from "@/device/network/http";
import { CloudConfig, type ServerRegion } from "../config/cloudConfig";
import { exchange, exchangeStream, replyOfFailure, type StreamEnd, type StreamPiece } from "./exchange";
import { type ServerReply, type Shape, withShape } from "./serverReply";

export interface TokenStore {
  /** Empty when nothing is stored. */
  getToken: (key: string) => Promise<string>;
  setToken: (key: string, value: string) => Promise<void>;
}

export interface ItemStore {
  getItem: (name: string) => string | null | undefined;
}

export interface ServerRequest<Data> {
  /** Below the server's address. */
  url: string;
  data?: unknown;
  form?: FileForm;
  /** Of the reply's data. */
  shape: Shape<Data>;
  /** Aborts the request. */
  signal?: AbortSignal;
}

const RENEWAL_MARGIN = 60_000;

const renewedTokens = v.object({
  access_token: v.string(),
  refresh_token: v.string(),
  /** Seconds. */
  expires_at: v.number(),
});

/** The last request of all clients; the next one waits for it. */
let lastQueued: Promise<unknown> = Promise.resolve();
let renewal: Promise<ServerReply> | null = null;

export class BaseRequest {
  private readonly baseUrl: string;

  constructor(
    private readonly TokenService: TokenStore,
    private readonly ConfigService: ItemStore,
    protected readonly serverRegion: ServerRegion,
  ) {
    this.baseUrl = serverRegion === "china" ? CloudConfig.cloudCNUrl : CloudConfig.cloudUrl;
  }

  /** Concurrent callers share one renewal. Rejects when the server does not answer. */
  refreshUserToken(): Promise<ServerReply> {
    renewal ??= this.renew().finally(() => {
      renewal = null;
    });
    return renewal;
  }

  /** Without a stored expiry time the token counts as valid, and the server decides. */
  async isTokenValid(): Promise<boolean> {
    if (!(await this.TokenService.getToken("access_token"))) return false;
    const expiry = await this.TokenService.getToken("expires_at");
    return !expiry || Number(expiry) > Date.now() + RENEWAL_MARGIN;
  }

  /** Sends a request after all queued ones have been answered. */
  protected requestWithRetry<Data>(wanted: ServerRequest<Data>): Promise<ServerReply<Data>> {
    const reply = lastQueued.then(() => this.executeRequest(wanted));
    lastQueued = reply;
    return reply;
  }

  /** Sends a request immediately, past the queue. */
  protected async executeRequest<Data>(wanted: ServerRequest<Data>): Promise<ServerReply<Data>> {
    const { url, data, form, shape, signal } = wanted;
    const reply = await this.inSession(
      (headers) =>
        exchange({
          url: this.baseUrl + url,
          data,
          form,
          signal,
          headers: form ? headers : { ...headers, ...this.facts() },
        }),
      signal,
    );
    return withShape(reply, shape);
  }

  /** Requests a streamed answer; `signal` aborts it. */
  protected requestWithStream(
    { url, data }: Pick<ServerRequest<unknown>, "url" | "data">,
    onPiece: (piece: StreamPiece) => void,
    signal?: AbortSignal,
  ): Promise<StreamEnd> {
    return this.inSession(
      (headers) =>
        exchangeStream(
          { url: this.baseUrl + url, data, signal, headers: { ...headers, ...this.facts() } },
          onPiece,
        ),
      signal,
    );
  }

  /** Sends with the session's access token, and again with a renewed one if the server calls it expired. */
  private async inSession<Reply extends StreamEnd>(
    send: (headers: Record<string, string>) => Promise<Reply>,
    signal?: AbortSignal,
  ): Promise<Reply | ServerReply> {
    const id = `req-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 11)}`;
    const sendWith = (token: string) => send({ Authorization: `Bearer ${token}`, "X-Request-ID": id });
    const accessToken = () => this.TokenService.getToken("access_token");
    try {
      if (!(await this.isTokenValid()) || renewal) await this.refreshUserToken();
      const token = await accessToken();
      let reply = await sendWith(token);
      if (reply.code === 402) {
        // Another request may have renewed it meanwhile.
        if (renewal || (await accessToken()) === token) {
          const renewed = await this.refreshUserToken();
          if (renewed.code !== 200) return logged(renewed);
        }
        reply = await sendWith(await accessToken());
      }
      return logged(reply);
    } catch (error) {
      if (!signal?.aborted) console.error("Request execution error:", error);
      return replyOfFailure(error);
    }
  }

  private async renew(): Promise<ServerReply> {
    const refreshToken = await this.TokenService.getToken("refresh_token");
    if (!refreshToken) return { code: 401, msg: "", message: "refresh token not found" };
    const url = `${this.baseUrl}/api/v1/public/user/refresh_token`;
    const answer = await exchange({ url, headers: {}, data: { refresh_token: refreshToken } });
    const reply = withShape(answer, renewedTokens);
    // After a sign-out or another sign-in, these tokens no longer belong to the session.
    const isSameSession = (await this.TokenService.getToken("refresh_token")) === refreshToken;
    if (reply.code === 200 && reply.data && isSameSession) {
      // The refresh token first: if the app is killed in between, it still gets new access tokens.
      await this.TokenService.setToken("refresh_token", reply.data.refresh_token);
      await this.TokenService.setToken("access_token", reply.data.access_token);
      await this.TokenService.setToken("expires_at", String(reply.data.expires_at * 1000));
    }
    return reply;
  }

  private facts(): Record<string, string> {
    return {
      "X-App-Version": this.ConfigService.getItem("appVersion") || "1.0.0",
      "X-App-Platform": this.ConfigService.getItem("appPlatform") || "web",
    };
  }
}

/** Does not log the data: an error reply can contain a token, too. */
function logged<Reply extends StreamEnd>(reply: Reply): Reply {
  if (!reply.done && reply.code !== 200) {
    console.error("Request error:", reply.code, reply.msg || reply.message);
  }
  return reply;
}
