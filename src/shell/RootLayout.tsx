// The app's root component. It shows the first screen once texts, font and theme are loaded.

import Feather from "@expo/vector-icons/Feather";
import FontAwesome from "@expo/vector-icons/FontAwesome";
import Ionicons from "@expo/vector-icons/Ionicons";
import Octicons from "@expo/vector-icons/Octicons";
import { loadAsync } from "expo-font";
import { ThemeProvider } from "expo-router";
import * as SplashScreen from "expo-splash-screen";
import { useEffect, useState } from "react";
import { ReducedMotionConfig, ReduceMotion } from "react-native-reanimated";
import { MaterialIcons } from "@/components/base/MaterialIcons";
import { AppDarkTheme, AppLightTheme } from "@/components/base/themes";
import { LanguageFrame } from "@/device/screen/languageFrame";
import { audioPlayer } from "@/device/sound/audioPlayer";
import { libraryAccess } from "@/device/storage/libraryAccess";
import { ConfigService } from "@/kit/settings/configService";
import { i18n } from "@/locales/i18n";
import { useLanguage } from "@/locales/useLanguage";
import { startCrashReport } from "@/services/app/crashReport";
import { installErrorLog } from "@/services/app/errorLog";
import { undoUnfinishedRestore } from "@/services/backup/replaceLibrary";
import { registerFont } from "@/services/display/customFont";
import { applyOrientation } from "@/services/display/orientation";
import { PlaybackService } from "@/speech/playbackService";
import { useManagerStore } from "@/stores/managerStore";
import { withCrashReport } from "./CrashReportRoot";
import { HostGate } from "./HostGate";
import { RootNavigator } from "./RootNavigator";
import { followDarkMode, loadSettings } from "./startUp";

installErrorLog();
audioPlayer.registerPlaybackService(PlaybackService);
const isReportingCrashes = startCrashReport();
void SplashScreen.preventAutoHideAsync();

const iconFonts = [FontAwesome, Feather, MaterialIcons, Ionicons, Octicons];
// Icons are characters of a font, which screen readers would read out.
for (const icon of iconFonts) Object.assign(icon.defaultProps, { "aria-hidden": true });

function Root() {
  const [isReady, setReady] = useState(false);
  const isDark = useManagerStore((state) => state.isDarkMode);
  const isEink = useManagerStore((state) => state.isEinkMode);
  const language = useLanguage();
  useEffect(() => {
    loadSettings();
    void applyOrientation(ConfigService.getReaderConfig("lockOrientation"));
    void Promise.all([prepareLooks(), prepareLibrary()]).then(() => setReady(true));
    return followDarkMode();
  }, []);

  if (!isReady) return null;
  return (
    <ThemeProvider value={isDark ? AppDarkTheme : AppLightTheme}>
      {/* On e-ink all animations are skipped, also those of libraries. */}
      {isEink && <ReducedMotionConfig mode={ReduceMotion.Always} />}
      <LanguageFrame tag={language.tag} isFromRight={language.isFromRight}>
        <HostGate>
          <RootNavigator />
        </HostGate>
      </LanguageFrame>
    </ThemeProvider>
  );
}

export const RootLayout = isReportingCrashes ? withCrashReport(Root) : Root;

/** Rolls back an interrupted restore before any screen shows the library. */
async function prepareLibrary(): Promise<void> {
  // The restore may still be running in the window that has the library.
  if (libraryAccess() === "taken" || libraryAccess() === "locked") return;
  try {
    if (await undoUnfinishedRestore()) loadSettings();
  } catch (error) {
    console.error("An unfinished restore could not be undone", error);
  }
}

/** Loads icons, texts and the font. Failures are logged, and the app starts with the defaults. */
async function prepareLooks(): Promise<void> {
  const log = (error: unknown) => console.error("error", error);
  const icons = Promise.all(iconFonts.map((icon) => loadAsync(icon.font))).catch(log);
  const texts = i18n.changeLanguage().catch(log);
  const systemFont = ConfigService.getReaderConfig("systemFont");
  if (systemFont) await registerFont(systemFont).catch(log);
  await texts;
  // With a custom font the splash screen waits for the icons, too. Otherwise they may appear a moment later.
  void (systemFont ? icons : texts).then(() => SplashScreen.hideAsync());
}
