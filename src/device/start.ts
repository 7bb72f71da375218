// Makes the device ready, by being imported before anything else of the app.

import { startHostChannel } from "./host/hostChannel";
import { hearHistory } from "./screen/backButton";

startHostChannel();
hearHistory();
