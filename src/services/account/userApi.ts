// The session's client of the account server.

/** What the account server answers to everything. 200 is success, 401 the end of the session. */
export interface ServerReply {
  code: number;
  msg: string;
  data?: unknown;
}

export interface UserRequest {
  getUserInfo: () => Promise<ServerReply>;
  getLoginsV2: () => Promise<ServerReply>;
}

/** Nobody can sign in yet, so the server would turn every request away. */
const signedOut = async (): Promise<ServerReply> => ({ code: 401, msg: "Signed out" });
const client: UserRequest = { getUserInfo: signedOut, getLoginsV2: signedOut };

export const getUserRequest = (): UserRequest => client;
