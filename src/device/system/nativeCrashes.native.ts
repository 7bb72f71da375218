import { init } from "@sentry/react-native";

/** Has crashes of the system's own code reported, which no script sees. Nothing about the user goes along. */
export function reportNativeCrashes(address: string): void {
  init({
    dsn: address,
    enableNative: true,
    sendDefaultPii: false,
    tracesSampleRate: 0.2,
    // The script's failures have a reporter of their own.
    defaultIntegrations: false,
  });
}
