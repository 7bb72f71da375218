// Signs in without a browser, for tests of the app's modules. These are imported at the time of the call, so this also
// works after the app was loaded anew.

import { printedCode, type ReachableServer } from "./testServer";

/** Sends the app's requests to this account server from now on. */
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
