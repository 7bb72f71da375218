import type { Failure } from "./host/hostProtocol";

/** Why the device could not do something. `code` tells "it is not there" from "I could not look". */
export class DeviceError extends Error {
  readonly code: Failure["code"];

  constructor(failure: Failure, cause?: unknown) {
    super(failure.message, { cause });
    this.name = "DeviceError";
    this.code = failure.code;
  }
}
