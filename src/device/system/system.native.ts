// Facts about the phone.

import {
  brand,
  DeviceType,
  deviceName,
  deviceType as kind,
  manufacturer,
  modelName,
  osName,
  osVersion,
} from "expo-device";

export function systemFacts(): { os: string; osVersion: string; deviceName: string } {
  return { os: osName ?? "", osVersion: osVersion ?? "", deviceName: deviceName ?? modelName ?? "" };
}

export const deviceModel = { brand: brand ?? manufacturer ?? "", name: modelName ?? "" };

/** What is neither, such as a television, counts among the large ones. */
export const deviceType: "Phone" | "Tablet" | "Unknown" =
  kind === DeviceType.PHONE ? "Phone" : kind === DeviceType.UNKNOWN ? "Unknown" : "Tablet";
