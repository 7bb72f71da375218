// The round buttons over the readers' pages, and the order that the user gave them.

export const FloatingButtonList = [
  { id: "bookmark", title: "Bookmark", label: "Bookmark" },
  { id: "exit", title: "Exit", label: "Exit" },
  { id: "text-to-speech", title: "Text to speech", label: "TTS" },
  { id: "ai-tool", title: "AI assistant", label: "AI" },
] as const;

/** All ids, from the lowest button up: the stored ones, then those that a stored order does not know yet. */
export function orderFloatingButtons(stored: readonly string[]): string[] {
  return [...new Set([...stored, ...FloatingButtonList.map(({ id }) => id)])];
}

/** The whole order after its visible buttons were sorted: the hidden ones keep their places. */
export function sortVisibleButtons(
  order: readonly string[],
  hidden: ReadonlySet<string>,
  visible: readonly string[],
): string[] {
  const next = visible.values();
  return order.map((id) => (hidden.has(id) ? id : (next.next().value ?? id)));
}
