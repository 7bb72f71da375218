// Facts about the device.

import { host } from "../host/host";

export function systemFacts(): { os: string; osVersion: string; deviceName: string } {
  return host().boot.system;
}

/** Make and model. A computer has none to tell; its own name is its owner's business. */
export const deviceModel = { brand: "PC", name: "PC" } as const;

/** The account server knows phones and tablets; a computer counts among the large ones. */
export const deviceType: "Phone" | "Tablet" | "Unknown" = "Tablet";
