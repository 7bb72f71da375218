// What happens once when the app starts: settings go into the store before the first screen shows, folders and the
// local server follow on their own.

import { Appearance } from "react-native";
import { systemFacts } from "@/device/system/system";
import { ConfigService } from "@/kit/settings/configService";
import { AppConfig } from "@/services/appConfig";
import { FolderUtil } from "@/services/library/folderUtil";
import { startWebsiteServer } from "@/services/localServer/websiteServer";
import { TokenService } from "@/services/tokenService";
import { useManagerStore } from "@/stores/managerStore";

/** So that the first screen already has the user's looks and order. */
export function loadSettings(): void {
  const store = useManagerStore.getState();
  store.fetchDarkMode();
  applyDarkMode();
  store.fetchTheme();
  store.fetchIsEinkMode();
  store.fetchIsHideShelfBook();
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
  // Facts of this device, and no choices: the user's other devices are not to hear of them.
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

/** The looks follow the system's, or the user's choice. */
export function followDarkMode(): () => void {
  const stopStore = useManagerStore.subscribe((state, before) => {
    if (state.appSkin !== before.appSkin) applyDarkMode();
  });
  const subscription = Appearance.addChangeListener(() => {
    // Before the pages of an open book follow.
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

/** Done when the cache has been trimmed and every folder and table has its place. Nobody copies into them before. */
export function prepareStorage(): Promise<void> {
  storage ??= startWebsiteServer(useManagerStore.getState())
    .then(() => FolderUtil.initLocalDatabase())
    .catch((error) => console.error("The tables could not be made", error));
  return storage;
}
