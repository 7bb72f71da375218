import { ConfigService } from "@/kit/settings/configService";
import { useManagerStore } from "@/stores/managerStore";

let pinned = { list: [] as readonly string[], keys: new Set<string>() };

/** Pins change together with `renderFlag`; the list is turned into a set once, and not by every row. */
export function useIsPinned(key: string): boolean {
  useManagerStore((state) => state.renderFlag);
  const list = ConfigService.getAllListConfig("topBooks");
  if (pinned.list !== list) pinned = { list, keys: new Set(list) };
  return pinned.keys.has(key);
}
