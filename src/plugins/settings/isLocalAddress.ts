// A server on this device or in the user's own network, which may well do without a key.

const ownHost =
  /^(localhost|\[::1\]|(127|10)(\.\d+){3}|(192\.168|172\.(1[6-9]|2\d|3[01]))(\.\d+){2}|.+\.(local|lan)|[\w-]+)$/i;

export function isLocalAddress(address = ""): boolean {
  return ownHost.test(/^https?:\/\/(\[[^\]]+\]|[^/:?#]+)/i.exec(address)?.[1] ?? "");
}
