// The readers' floating buttons, and the order that the user has chosen for them.

export const FloatingButtonList = [
  { id: "bookmark", title: "Bookmark", label: "Bookmark" },
  { id: "exit", title: "Exit", label: "Exit" },
  { id: "text-to-speech", title: "Text to speech", label: "TTS" },
  { id: "ai-tool", title: "AI assistant", label: "AI" },
] as const;

/** All button ids from bottom to top. Buttons that are missing in the stored order come last. */
export function orderFloatingButtons(stored: readonly string[]): string[] {
  return [...new Set([...stored, ...FloatingButtonList.map(({ id }) => id)])];
}

/** Merges the new order of the visible buttons into the whole order: hidden buttons keep their positions. */
export function sortVisibleButtons(
  order: readonly string[],
  hidden: ReadonlySet<string>,
  visible: readonly string[],
): string[] {
  const next = visible.values();
  return order.map((id) => (hidden.has(id) ? id : (next.next().value ?? id)));
}
