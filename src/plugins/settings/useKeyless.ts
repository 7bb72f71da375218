import { useAsyncValue } from "@/components/base/useAsyncValue";

/** The keys of those records whose service asks for a credential that this device does not have. */
export function useKeyless<Entry extends { key: string }>(
  records: readonly Entry[],
  lacksKey: (record: Entry) => Promise<boolean>,
): ReadonlySet<string> {
  const found = useAsyncValue(async () => {
    const lacking = await Promise.all(records.map(lacksKey));
    return new Set(records.flatMap(({ key }, place) => (lacking[place] ? [key] : [])));
  }, [records]);
  return found ?? none;
}

const none: ReadonlySet<string> = new Set();
