// Runs before each test file of the app: gives its modules a device.

import { afterAll } from "vitest";
import appConfig from "../app.config";
import { startHostChannel } from "../src/device/host/hostChannel";
import { endTestHost, enterHost, startTestHost } from "./testHost";

// The build puts the configuration record there.
process.env.APP_MANIFEST = JSON.stringify(appConfig);

export const deviceHost = await startTestHost();
await enterHost(deviceHost);
startHostChannel();

afterAll(() => endTestHost(deviceHost));
