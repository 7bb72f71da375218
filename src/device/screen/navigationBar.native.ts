// Android's bar with Back and Home. iOS has none that an app could hide.

import { NavigationBar } from "expo-navigation-bar";
import { Platform } from "react-native";

const setHidden = (isHidden: boolean) => Platform.OS === "android" && NavigationBar.setHidden(isHidden);

export async function hideNavigationBar(): Promise<void> {
  setHidden(true);
}

export async function showNavigationBar(): Promise<void> {
  setHidden(false);
}
