// Makes the device ready, by being imported before anything else of the app.

import { finishWrites } from "./storage/wholeFiles.native";

finishWrites();
