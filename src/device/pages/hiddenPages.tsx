// Stands once at the app's root, for the pages that only work. A browser needs no place for them.

import type { ReactNode } from "react";

export const HiddenPages = (): ReactNode => null;
