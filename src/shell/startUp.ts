// Runs once at the start: loads the settings into the store before the first screen shows, then prepares folders and
// the local server.

import { Appearance } from "react-native";
import { systemFacts } from "@/device/system/system";
import { ConfigService } from "@/kit/settings/configService";
import { completeOwnStyles } from "@/kit/settings/ownStyles";
import { AppConfig } from "@/services/appConfig";
import { FolderUtil } from "@/services/library/folderUtil";
import { startWebsiteServer } from "@/services/localServer/websiteServer";
import { TokenService } from "@/services/tokenService";
import { useManagerStore } from "@/stores/managerStore";

/** Call it before the first screen, which needs theme and order. */
export function loadSettings(): void {
  completeOwnStyles();
  const store = useManagerStore.getState();
  store.fetchDarkMode();
  applyDarkMode();
  store.fetchTheme();
  store.fetchIsEinkMode();
  store.fetchIsHideShelfBook();
  store.fetchRecentBookList();
  store.fetchShelfList();
  store.fetchSortedShelfList();
  store.fetchBookSortCode();
  store.fetchNoteSortCode();
  store.fetchNoteDisplayMode();
  store.fetchKindleDeviceList();
  store.fetchSortedTabList();
  store.fetchSortedFloatingButtonList();
  store.fetchHiddenFloatingButtonList();
  store.fetchSortedMenuList();
  store.fetchHiddenMenuList();
  store.fetchDefaultSyncOption();

  const { os, osVersion } = systemFacts();
  ConfigService.setItem("appVersion", AppConfig.version);
  ConfigService.setItem("appPlatform", `${os} ${osVersion}`);
  // These describe the device and are not user settings, so they are not synced.
  noteSystemLooks();
  if (!ConfigService.getReaderConfig("appSkin")) ConfigService.setReaderConfig("appSkin", "system", false);
}

function noteSystemLooks(): void {
  ConfigService.setReaderConfig("isOSNight", isSystemDark() ? "yes" : "no", false);
}

const isSystemDark = (): boolean => Appearance.getColorScheme() === "dark";

function applyDarkMode(): void {
  const { appSkin, isDarkMode, setIsDarkMode } = useManagerStore.getState();
  const isDark = appSkin === "system" ? isSystemDark() : appSkin === "night";
  if (isDark !== isDarkMode) setIsDarkMode(isDark);
}

/** Keeps dark mode in line with the system or the user's choice. */
export function followDarkMode(): () => void {
  const stopStore = useManagerStore.subscribe((state, before) => {
    if (state.appSkin !== before.appSkin) applyDarkMode();
  });
  const subscription = Appearance.addChangeListener(() => {
    // Must come first: an open book reads it when dark mode changes.
    noteSystemLooks();
    applyDarkMode();
  });
  return () => {
    stopStore();
    subscription.remove();
  };
}

export function prefetchTokenStorage(): void {
  const source = ConfigService.getItem("defaultSyncOption");
  const sources = [...ConfigService.getAllListConfig("dataSourceList"), ...(source ? [source] : [])];
  TokenService.prefetchTokens([
    "access_token",
    "refresh_token",
    "expires_at",
    "is_authed",
    "user_info",
    "device_uuid",
    ...sources.map((name) => `${name}_token`),
  ]);
}

let storage: Promise<void> | undefined;

/** Resolves when the cache is trimmed and all folders and tables exist. Wait for it before writing to them. */
export function prepareStorage(): Promise<void> {
  storage ??= startWebsiteServer(useManagerStore.getState())
    .then(() => FolderUtil.initLocalDatabase())
    .catch((error) => console.error("The tables could not be made", error));
  return storage;
}
