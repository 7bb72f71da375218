// Asks the user, once, to exempt the app from battery optimization, so that read-aloud goes on in the background.

import { Alert } from "react-native";
import {
  isIgnoringBatteryOptimizations,
  requestIgnoreBatteryOptimizations,
} from "@/device/system/batteryOptimization";
import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { i18n } from "@/locales/i18n";
import { AppConfig } from "@/services/appConfig";

export async function askForBatteryExemption(): Promise<void> {
  if (isOn("isSetBatteryOptimizations") || AppConfig.distributionChannel === "play-store") return;
  // Stored before the first await, so that a second call in the meantime does not ask too. It
  // stays set if the app is already exempt or the user cancels.
  ConfigService.setReaderConfig("isSetBatteryOptimizations", "yes");
  if (await isIgnoringBatteryOptimizations()) return;
  // The alert does not block: the promise resolves while the question is still open, so callers
  // learn nothing of the answer.
  Alert.alert(
    i18n.t("Battery optimization"),
    i18n.t("To ensure the TTS works properly in the background, please ignore battery optimizations"),
    [
      { text: i18n.t("Cancel"), style: "cancel" },
      { text: i18n.t("Allow"), onPress: () => void requestIgnoreBatteryOptimizations() },
    ],
  );
}
