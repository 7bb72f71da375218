// The bundle's entry: the device first, then the routes.

import "./src/device/start";
import "expo-router/entry";
