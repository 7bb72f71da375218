// Over-the-air updates of the app's JavaScript. An update is downloaded while the app runs and takes effect at the next
// start, so that reading is never interrupted.

type Updates = typeof import("expo-updates");

interface UpdateCheck {
  isAvailable: boolean;
  manifest?: object;
  isEmbeddedLaunch?: boolean;
}

export const UpdateService = {
  async checkForUpdates(): Promise<UpdateCheck> {
    try {
      const updates = await loadUpdates();
      if (!updates) return { isAvailable: false };
      const { isAvailable, manifest } = await updates.checkForUpdateAsync();
      return { isAvailable, manifest, isEmbeddedLaunch: updates.isEmbeddedLaunch };
    } catch {
      return { isAvailable: false };
    }
  },

  /** Returns true if an update was downloaded and will be used from the next start. */
  async downloadAndInstallUpdate(): Promise<boolean> {
    try {
      const updates = await loadUpdates();
      return !!updates && (await updates.fetchUpdateAsync()).isNew;
    } catch {
      return false;
    }
  },

  async checkAndHandleUpdate(): Promise<boolean> {
    const { isAvailable } = await UpdateService.checkForUpdates();
    return isAvailable && UpdateService.downloadAndInstallUpdate();
  },

  /** Restarts the app's JavaScript. */
  async reloadApp(): Promise<boolean> {
    try {
      // iPhones have no module for updates.
      const updates = await loadUpdates().catch(() => null);
      await (updates ? updates.reloadAsync() : (await import("expo")).reloadAppAsync());
      return true;
    } catch (error) {
      console.error("Failed to reload app:", error);
      return false;
    }
  },
};

/** Returns null in builds without the updates module or with updates disabled. */
async function loadUpdates(): Promise<Updates | null> {
  const updates = await import("expo-updates");
  return updates.isEnabled ? updates : null;
}
