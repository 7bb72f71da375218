import { supportedCpuArchitectures } from "expo-device";
import { File } from "expo-file-system";
import { startActivityAsync } from "expo-intent-launcher";
import { Platform } from "react-native";
import { ownAddress } from "../storage/addresses.native";
import type { Installer } from "./installer";

const MAY_READ = 1;

/** iOS takes new versions from its store only. The system itself checks that a package is by the same makers. */
export const installer: Installer | null =
  Platform.OS === "android"
    ? {
        kind: supportedCpuArchitectures?.some((name) => name.includes("arm64")) ? "arm64" : "universal",
        async install(path) {
          const data = new File(ownAddress(path)).contentUri;
          await startActivityAsync("android.intent.action.INSTALL_PACKAGE", { data, flags: MAY_READ });
        },
      }
    : null;
