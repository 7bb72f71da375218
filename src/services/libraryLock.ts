// The one lock of everything that reads or replaces the library as a whole: sync, backup, restore, clearing.

import { createQueue } from "@/kit/util/serialQueue";

/** Runs work when all that asked before have ended. Work that holds the lock must not ask for it again. */
export const withLibraryLock = createQueue();
