// The account server that this start of the app was given. A phone is given none; its build names one.

import type { HostAccess } from "../host/host";

export function givenServer(): string | undefined {
  // Tables that hold addresses are also read where there is no device.
  const access: HostAccess | undefined = globalThis.veldoHost;
  return access?.boot.accountServer;
}
