/**
 * What a text of so many lines shows beyond its edges: the marks above the letters, which reach out of the first line in
 * Thai and Vietnamese. A browser would cut them off; a phone leaves them by itself.
 */
export function textRoom(lines?: number): object | undefined {
  if (!lines) return undefined;
  if (lines === 1) return { ...room, overflow: "clip", minWidth: 0 };
  // Below its last line stands the one that is not shown.
  return { ...room, clipPath: `inset(-${ROOM} 0 0 0)` };
}

const ROOM = "0.3em";
const room = { overflowClipMargin: ROOM };
