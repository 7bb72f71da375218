// The app's place in iCloud. On a computer that is a folder of the system's iCloud Drive, which the system keeps in step.

import { callHost } from "../host/host";

/** Its address for `files`; null when the device has no iCloud at the moment. */
export const cloudContainer = (): Promise<string | null> => callHost("folders/cloud", {});
