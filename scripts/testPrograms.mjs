// Installs the programs that the tests need in addition to npm packages, where possible.

import { ensureDebianPackages, installPackages } from "./debianPackages.mjs";
import { findChromium } from "./findChromium.mjs";
import { installSecondNode } from "./secondNode.mjs";

if (!findChromium()) installPackages(["chromium", "fonts-noto-core", "fonts-noto-cjk"]);
ensureDebianPackages();
installSecondNode();
