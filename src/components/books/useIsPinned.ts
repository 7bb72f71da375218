import { ConfigService } from "@/kit/settings/configService";
import { useManagerStore } from "@/stores/managerStore";

let pinned = { list: [] as readonly string[], keys: new Set<string>() };

/**
 * Whether a book is pinned. The list of pinned books is converted to a set once for all rows, and again when
 * `renderFlag` changes.
 */
export function useIsPinned(key: string): boolean {
  useManagerStore((state) => state.renderFlag);
  const list = ConfigService.getAllListConfig("topBooks");
  if (pinned.list !== list) pinned = { list, keys: new Set(list) };
  return pinned.keys.has(key);
}
