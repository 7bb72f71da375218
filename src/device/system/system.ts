// Facts about the device.

import { host } from "../host/host";

export function systemFacts(): { os: string; osVersion: string; deviceName: string } {
  return host().boot.system;
}

/** Make and model. A computer has none to tell; its own name is its owner's business. */
export const deviceModel: { brand: string; name: string } = { brand: "PC", name: "PC" };

/** The account server knows phones and tablets; a computer counts among the large ones. */
export const deviceType: "Phone" | "Tablet" | "Unknown" = "Tablet";
