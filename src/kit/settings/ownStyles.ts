// Completes the styles of books that had one of their own before it took in all that the style panel and the theme set.

import { ConfigService, type StoredObject } from "./configService";

const formerlyShared = ["backgroundImage", "bookLayout", "mobileMargin"] as const;
const completed = "areOwnStylesComplete";

/** Gives each such book the shared values that it has shown until now. Does so once. */
export function completeOwnStyles(): void {
  if (ConfigService.getItem(completed)) return;
  const shared = ConfigService.getAllObjectConfig("readerConfig");
  const values = formerlyShared.filter((key) => key in shared).map((key) => [key, shared[key]]);
  for (const book of ConfigService.getAllListConfig("seperateStyleBooks")) {
    const style = ConfigService.getObjectConfig<StoredObject>(book, "seperateStyleConfig", {});
    const whole = { ...Object.fromEntries(values), ...style };
    ConfigService.setObjectConfig(book, whole, "seperateStyleConfig", false);
  }
  ConfigService.setItem(completed, "yes");
}
