// A row of chips for choosing a shelf.

import { ConfigService } from "@/kit/settings/configService";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { ChipRow } from "../base/ChipRow";

export function ShelfChips({ shelves, current }: { shelves: readonly string[]; current: string }) {
  const t = useT();
  const choose = (name: string) => {
    // The store keeps the name, while the setting keeps the position, which ShelfScreen falls back
    // on when the name in the store is not among its shelves.
    useManagerStore.getState().setCurrentShelfName(name);
    // Counted in the list as given: with shelves A, B and C, choosing C stores "2".
    ConfigService.setReaderConfig("currentShelfIndex", String(shelves.indexOf(name)));
  };
  return (
    <ChipRow
      title={t("Select shelf")}
      target="selectShelf"
      values={shelves}
      current={current}
      onChoose={choose}
    />
  );
}
