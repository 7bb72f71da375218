// Failures of the app's script that nobody caught.

interface RejectionTracker {
  enablePromiseRejectionTracker?: (options: {
    allRejections: boolean;
    onUnhandled: (id: number, error: unknown) => void;
  }) => void;
}

export function onUncaughtError(listener: (error: unknown) => void): void {
  const before = ErrorUtils.getGlobalHandler();
  // Setting a handler replaces the earlier one, so that one is kept and called after the listener;
  // otherwise its own treatment of fatal errors would be lost.
  ErrorUtils.setGlobalHandler((error, isFatal) => {
    listener(error);
    before(error, isFatal);
  });
  const engine: RejectionTracker | undefined = Reflect.get(globalThis, "HermesInternal");
  // Without Hermes or this method nothing happens, and rejections stay unreported.
  engine?.enablePromiseRejectionTracker?.({
    allRejections: true,
    onUnhandled: (_id, error) => listener(error),
  });
}
