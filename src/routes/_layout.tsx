export { ErrorBoundary } from "expo-router";
export { RootLayout as default } from "@/shell/RootLayout";

// The tabs are always at the bottom of the stack, even if the app is opened at another address.
export const unstable_settings = { initialRouteName: "(tabs)" };
