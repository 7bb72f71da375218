import { checkForUpdate, startUpdate } from "expo-in-app-updates";

/** Updates the app from within through its store: at once where the store allows it, or else while it is used. */
export async function updateFromStore(): Promise<void> {
  const { updateAvailable, immediateAllowed = false } = await checkForUpdate();
  if (updateAvailable) await startUpdate(immediateAllowed);
}
