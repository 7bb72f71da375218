export interface Installer {
  /** What packages the device takes. */
  kind: "arm64" | "universal";
  /** Hands a downloaded package to the system, which asks its user. */
  install: (path: string) => Promise<void>;
}

/** For devices on which an app may bring its own next version. */
export const installer: Installer | null = null;
