// Signs the app's modules in, for tests that run them without a browser. They are loaded when this is called, so it
// also serves an app that was started afresh.

import { printedCode, type ReachableServer } from "./testServer";

/** From now on the app's requests go to this address. */
export async function chooseServer(url: string): Promise<void> {
  const { CloudConfig } = await import("@/kit/config/cloudConfig");
  const { resetSession } = await import("@/services/account/session");
  Object.assign(CloudConfig, { cloudUrl: url, cloudCNUrl: url });
  resetSession();
}

export async function signIn(server: ReachableServer, email = "reader@example.org"): Promise<void> {
  await chooseServer(server.url);
  const { getUserRequest, loginRegister } = await import("@/services/account/userApi");
  await getUserRequest().sendEmailCode({ email, lang: "en" });
  const { code, msg } = await loginRegister("email", `${email}#${printedCode(server, email)}`);
  if (code !== 200) throw new Error(`${email} is not signed in: ${msg}`);
}
