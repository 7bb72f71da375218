// Updates of the app's script that come over the air. A new script is fetched while the app runs and takes over at its
// next start, so that nobody loses the page under their eyes.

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

  /** True when a new script is there for the next start. */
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

  /** Starts the app's script again. */
  async reloadApp(): Promise<boolean> {
    try {
      const { reloadAsync } = await import("expo-updates");
      await reloadAsync();
      return true;
    } catch (error) {
      console.error("Failed to reload app:", error);
      return false;
    }
  },
};

/** Some builds come without the module, and some have it switched off. */
async function loadUpdates(): Promise<Updates | null> {
  const updates = await import("expo-updates");
  return updates.isEnabled ? updates : null;
}
