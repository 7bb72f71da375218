// Installs what the tests need besides npm's packages, where that is possible.

import { ensureDebianPackages, installPackages } from "./debianPackages.mjs";
import { findChromium } from "./findChromium.mjs";

if (!findChromium()) installPackages(["chromium", "fonts-noto-core", "fonts-noto-cjk"]);
ensureDebianPackages();
