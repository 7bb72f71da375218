/** The screen that a link leads to; null when it is none of ours. */
export function pathOfLink(link: string): string | null {
  // By these the phone's share sheet wakes the app. What was shared comes by itself.
  if (link.includes("://dataUrl=")) return null;
  const rest = /^veldo-reader:\/\/\/*([^?#]*)\??([^#]*)/.exec(link);
  if (!rest) return null;
  const parameters = new URLSearchParams(rest[2]);
  // With these, screens ask one another to do something; a link only opens a screen.
  parameters.delete("operation");
  parameters.delete("url");
  const text = parameters.toString();
  return `/${rest[1]}${text && `?${text}`}`;
}

/** What the router makes of an address that the phone hands to the app. Later ones are the app's own to act on. */
export function redirectSystemPath({ path, initial }: { path: string; initial: boolean }): string {
  if (!initial) return "";
  return path.includes("dataUrl=") ? "/" : (pathOfLink(path) ?? path);
}
