// Runs before each test file of the app: gives its modules a device.

import { afterAll } from "vitest";
import { startHostChannel } from "../src/device/hostChannel";
import { endTestHost, enterHost, startTestHost } from "./testHost";

const host = await startTestHost();
await enterHost(host);
startHostChannel();

afterAll(() => endTestHost(host));
