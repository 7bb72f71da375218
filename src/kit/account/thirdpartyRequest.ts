// The client for drives' credentials and tokens, and for the sync data that the server keeps.

import * as v from "valibot";
import { ThirdpartyConfig } from "../config/cloudConfig";
import { BaseRequest } from "./baseRequest";
import { replyOfFailure } from "./exchange";
import type { ServerReply, Shape } from "./serverReply";
import { joinToken, splitToken } from "./tokenSplit";

const text = v.nullish(v.string(), "");
const driveTokens = v.object({
  access_token: text,
  refresh_token: text,
  /** Seconds. */
  expires_in: v.nullish(v.number(), 0),
});
const syncToken = v.object({ default_sync_option: text, default_sync_token: text });

export type SyncToken = v.InferOutput<typeof syncToken>;

const withChinaPage: readonly string[] = ["microsoft", "microsoft_exp", "adrive"];

export class ThirdpartyRequest extends BaseRequest {
  /** Gives the form in which a credential is stored: the kept part, "#" and the server's. */
  async encryptToken({ token }: { token: string }): Promise<ServerReply<{ encrypted_token: string }>> {
    const { sent, kept } = splitToken(token);
    const reply = await this.post("encrypt_token", v.object({ encrypted_token: v.string() }), {
      token: sent,
    });
    if (!reply.data) return reply;
    return { ...reply, data: { encrypted_token: `${kept}#${reply.data.encrypted_token}` } };
  }

  async decryptToken(stored: { encrypted_token: string }): Promise<ServerReply<{ token: string }>> {
    const [kept = "", encrypted] = stored.encrypted_token.split("#");
    const data = { encrypted_token: encrypted ?? kept };
    const reply = await this.post("decrypt_token", v.object({ token: v.string() }), data);
    if (!reply.data || encrypted === undefined) return reply;
    try {
      return { ...reply, data: { token: joinToken({ sent: reply.data.token, kept }) } };
    } catch (error) {
      return replyOfFailure(error);
    }
  }

  authThirdToken(data: { provider: string; redirect_uri: string; code: string }) {
    const isChinaPage = this.serverRegion === "china" && withChinaPage.includes(data.provider);
    const redirect_uri = isChinaPage ? ThirdpartyConfig.cnCallbackUrl : data.redirect_uri;
    return this.post("auth_token", driveTokens, { ...data, redirect_uri });
  }

  /** 400 is the drive's refusal; any other failure says nothing about the credential. */
  refreshThirdToken = (data: { provider: string; refresh_token: string }) =>
    this.post("refresh_token", driveTokens, data);

  /** The stored JSON text; empty when there is none. */
  getSyncDataByType = (data: { type: string }) => this.post("get_sync_data_by_type", text, data);
  getSyncToken = () => this.post("get_sync_token", syncToken);
  /** JSON texts by their types; the server stores all of them or none. */
  updateSyncData = (data: Readonly<Record<string, string>>) =>
    this.post("update_sync_data", v.unknown(), data);

  private post<Data>(path: string, shape: Shape<Data>, data?: object) {
    return this.requestWithRetry({ url: `/api/v1/pro/thirdparty/${path}`, data, shape });
  }
}
