/** The route of a deep link, or null if it is not one of the app's links. */
export function pathOfLink(link: string): string | null {
  // The share extension opens the app with these. The shared files arrive separately.
  if (link.includes("://dataUrl=")) return null;
  const rest = /^veldo-reader:\/\/\/*([^?#]*)\??([^#]*)/.exec(link);
  if (!rest) return null;
  const parameters = new URLSearchParams(rest[2]);
  // These parameters trigger actions between the app's own screens. A link from outside may only open a screen.
  parameters.delete("operation");
  parameters.delete("url");
  const text = parameters.toString();
  return `/${rest[1]}${text && `?${text}`}`;
}

/**
 * Called by the router for links from the system. Only the launch address is handled here, later ones in
 * `incomingLinks.ts`.
 */
export function redirectSystemPath({ path, initial }: { path: string; initial: boolean }): string {
  if (!initial) return "";
  return path.includes("dataUrl=") ? "/" : (pathOfLink(path) ?? path);
}
