// Makes the device ready, by being imported before anything else of the app.

import { getRandomValues, randomUUID } from "expo-crypto";
import { finishWrites } from "./storage/wholeFiles.native";

// Libraries ask the script engine for random bytes, and a phone's has none.
if (!globalThis.crypto) Object.assign(globalThis, { crypto: { getRandomValues, randomUUID } });

finishWrites();
