// Starts a real account server on a temporary folder, and provides simple clients for it that do not use the app.

import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { WrittenSettings } from "../../server/base/settings";
import { startServer } from "../../server/server";
import { temporaryFolder } from "../testHost";

/** An account server that a client can use, in this or in another process. */
export interface ReachableServer {
  url: string;
  /** The lines that the server has printed to its console. */
  printed: string[];
}

export interface TestServer extends ReachableServer {
  folder: string;
  /** Moves the server's clock forward. */
  pass: (seconds: number) => void;
  stop: () => Promise<void>;
}

export async function startTestServer(
  settings?: WrittenSettings,
  folder = temporaryFolder(),
  appOrigin?: () => string,
): Promise<TestServer> {
  if (settings) writeFileSync(join(folder, "settings.json"), JSON.stringify(settings));
  const printed: string[] = [];
  let ahead = 0;
  const { port, stop } = await startServer({
    folder,
    address: "127.0.0.1",
    port: 0,
    appOrigin,
    print: (line) => printed.push(line),
    clock: () => Date.now() + ahead,
  });
  const pass = (seconds: number) => {
    ahead += seconds * 1000;
  };
  return { url: `http://127.0.0.1:${port}`, printed, folder, pass, stop };
}

/** The last verification code that the server has printed for an e-mail address; "" if there is none. */
export function printedCode({ printed }: Pick<ReachableServer, "printed">, email: string): string {
  return printed.findLast((line) => line.includes(`code for ${email}: `))?.slice(-6) ?? "";
}

export class TestDevice {
  accessToken = "";
  refreshToken = "";

  constructor(
    public server: ReachableServer,
    readonly id = "device",
  ) {}

  /** Sends a request. `path` is relative to `/api/v1/`; a body other than a form is sent as JSON. */
  send(path: string, body?: unknown): Promise<Response> {
    return fetch(`${this.server.url}/api/v1/${path}`, {
      method: "POST",
      // Without keep-alive, because a restarted server can get the same port, and old connections to it would be dead.
      headers: { authorization: `Bearer ${this.accessToken}`, connection: "close" },
      body: body instanceof FormData ? body : JSON.stringify(body),
    });
  }

  /** Sends a request and returns the parsed reply. Tokens in it are used from then on. */
  async post(path: string, body?: unknown) {
    const reply = await (await this.send(path, body)).json();
    if (path.startsWith("public/") && reply.data?.access_token) {
      this.accessToken = reply.data.access_token;
      this.refreshToken = reply.data.refresh_token ?? "";
    }
    return reply;
  }

  async proofOf(email: string): Promise<{ provider: string; code: string }> {
    await this.post("public/user/send_email_code", { email });
    return { provider: "email", code: `${email}#${printedCode(this.server, email)}` };
  }

  signInWith(proof: object) {
    return this.post("public/user/login_register", { ...proof, device_uuid: this.id, device_name: this.id });
  }

  async signIn(email: string): Promise<this> {
    const { code, msg } = await this.signInWith(await this.proofOf(email));
    if (code !== 200) throw new Error(`${email} is not signed in: ${msg}`);
    return this;
  }

  renew() {
    return this.post("public/user/refresh_token", { refresh_token: this.refreshToken });
  }
}
