// Android's bar with Back and Home. iOS has none that an app could hide.

import { NavigationBar } from "expo-navigation-bar";

export async function hideNavigationBar(): Promise<void> {
  NavigationBar.setHidden(true);
}

export async function showNavigationBar(): Promise<void> {
  NavigationBar.setHidden(false);
}
