// The app's root: language and looks are settled before the first screen shows.

import { Stack, ThemeProvider } from "expo-router";
import * as SplashScreen from "expo-splash-screen";
import { StatusBar } from "expo-status-bar";
import { useEffect, useState } from "react";
import { GestureHandlerRootView } from "react-native-gesture-handler";
import { AppDarkTheme, AppLightTheme } from "@/components/themes";
import { View } from "@/components/View";
import { i18n } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";

void SplashScreen.preventAutoHideAsync();

export function RootLayout() {
  const [isReady, setReady] = useState(false);
  useEffect(() => {
    i18n
      .changeLanguage()
      .catch((error) => console.error("The texts could not be loaded", error))
      .finally(() => {
        setReady(true);
        void SplashScreen.hideAsync();
      });
  }, []);
  return isReady ? <RootNavigator /> : null;
}

function RootNavigator() {
  const isDark = useManagerStore((state) => state.isDarkMode);
  const isEink = useManagerStore((state) => state.isEinkMode);
  const theme = isDark ? AppDarkTheme : AppLightTheme;
  return (
    <ThemeProvider value={theme}>
      <StatusBar style={isDark ? "light" : "dark"} />
      <GestureHandlerRootView style={{ flex: 1 }}>
        <View style={{ flex: 1 }}>
          <Stack
            screenOptions={{
              headerShown: false,
              animation: isEink ? "none" : "fade_from_bottom",
              contentStyle: { backgroundColor: theme.colors.background },
            }}
          />
        </View>
      </GestureHandlerRootView>
    </ThemeProvider>
  );
}
