// Sign-in pages, in the system's browser over the app. Their way back is a link of the app's scheme.

import { openAuthSessionAsync } from "expo-web-browser";
import { Linking, Platform } from "react-native";

export const authBrowser = {
  origin: (): string | undefined => undefined,

  open(address: string): void {
    openAuthSessionAsync(address, "veldo-reader://")
      .then(async (result) => {
        // iOS gives the link to whoever opened the page; elsewhere it has arrived as all links do.
        if (result.type === "success" && Platform.OS === "ios") await Linking.openURL(result.url);
      })
      .catch((error) => console.error("The sign-in page could not be opened", error));
  },
};
