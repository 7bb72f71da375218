// The setup file for all unit tests of the app: connects the app's modules to a device host.

import { afterAll } from "vitest";
import appConfig from "../app.config";
import { startHostChannel } from "../src/device/host/hostChannel";
import { endTestHost, enterHost, startTestHost } from "./testHost";

// The build normally inserts the app's configuration here.
process.env.APP_MANIFEST = JSON.stringify(appConfig);

export const deviceHost = await startTestHost();
await enterHost(deviceHost);
startHostChannel();

afterAll(() => endTestHost(deviceHost));
