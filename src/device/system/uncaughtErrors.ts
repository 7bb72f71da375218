// Failures of the app's script that nobody caught.

export function onUncaughtError(listener: (error: unknown) => void): void {
  globalThis.addEventListener("error", (event) => listener(event.error ?? event.message));
  globalThis.addEventListener("unhandledrejection", (event) => listener(event.reason));
}
