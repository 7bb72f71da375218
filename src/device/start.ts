// Makes the device ready, by being imported before anything else of the app.

import { hearHistory } from "./backButton";
import { startHostChannel } from "./hostChannel";

startHostChannel();
hearHistory();
