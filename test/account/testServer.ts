// A real account server on a temporary folder, and devices that speak to it without the app.

import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { WrittenSettings } from "../../server/base/settings";
import { startServer } from "../../server/server";
import { temporaryFolder } from "../testHost";

/** What a device needs of a server, whether that runs in this process or in another. */
export interface ReachableServer {
  url: string;
  /** What it has said to whoever runs it. */
  printed: string[];
}

export interface TestServer extends ReachableServer {
  folder: string;
  /** Puts its clock forward. */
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

/** The code that was printed last for an address; empty when there is none. */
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

  /** `path` lies below `/api/v1/`; a body that is no form goes as JSON. */
  send(path: string, body?: unknown): Promise<Response> {
    return fetch(`${this.server.url}/api/v1/${path}`, {
      method: "POST",
      // A server that was started anew may have the port of the one before, whose kept connections are dead.
      headers: { authorization: `Bearer ${this.accessToken}`, connection: "close" },
      body: body instanceof FormData ? body : JSON.stringify(body),
    });
  }

  /** The reply's envelope. Tokens in it become the device's own. */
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
