// What the device keeps for the app: how it was at the start, and the way of every change to it. A change that is sent
// is repeated until it is on the disk; one that is saved has happened when the answer comes, or is given up.

import { callHost, host } from "../host/host";
import type { Boot } from "../host/hostProtocol";
import type { LoggedStatement } from "./changeStore";

export { saveChange, sendChange } from "../host/hostChannel";

export const storedItems = (): Pick<Boot, "texts" | "objects"> => host().boot;

/** The statements that a table's image lacks. */
export const storedStatements = (table: string): Promise<LoggedStatement[]> =>
  callHost("store/statements", { table });
