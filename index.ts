// The bundle's entry: the device first, then the routes.

import { startHostChannel } from "./src/device/hostChannel";

startHostChannel();
// An import would run before the line above.
require("expo-router/entry");
