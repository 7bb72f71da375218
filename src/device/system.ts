// Facts about the device.

import { host } from "./host";

export function systemFacts(): { os: string; osVersion: string; deviceName: string } {
  return host().boot.system;
}
