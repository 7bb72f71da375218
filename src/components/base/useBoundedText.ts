import { useManagerStore } from "@/stores/managerStore";

/** The style of a text that follows the app's font scale only up to `largest`, because its place has no more room. */
export function useBoundedText(size: number, largest: number): { fontSize: number } {
  const scale = useManagerStore((state) => state.systemFontSize);
  return { fontSize: Math.min(size, largest / scale) };
}
