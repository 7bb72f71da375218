export { ErrorBoundary } from "expo-router";
export { RootLayout as default } from "@/shell/RootLayout";

// The tabs lie at the bottom of the stack, also when the app is opened at another address.
export const unstable_settings = { initialRouteName: "(tabs)" };
