// The settings screen for sorting the shelves.

import { useEffect, useState } from "react";
import { ConfigService } from "@/kit/settings/configService";
import { useManagerStore } from "@/stores/managerStore";
import { EmptyGeneralPage } from "../base/EmptyGeneralPage";
import { OrderEditor } from "./OrderEditor";

/**
 * Lets the user sort the shelves in an OrderEditor. Until the first change `sorted` is undefined
 * and the list follows the store, so shelves fetched after opening still appear; from then on the
 * user's order takes precedence. Confirming stores the order and fetches it into the store.
 */
export function SortShelfScreen() {
  const stored = useManagerStore((state) => state.sortedShelfList);
  const [sorted, setSorted] = useState<readonly string[]>();
  const order = sorted ?? stored;
  // `void` drops the result of the fetch, since an effect may return nothing but a clean-up
  // function.
  useEffect(() => void useManagerStore.getState().fetchSortedShelfList(), []);
  return (
    <OrderEditor
      title="Shelf sorting"
      rows={order}
      labelOf={(shelf) => shelf}
      onSort={setSorted}
      footer={order.length === 0 && <EmptyGeneralPage title="Empty shelf" />}
      onConfirm={() => {
        ConfigService.setAllListConfig(order, "sortedShelfList");
        useManagerStore.getState().fetchSortedShelfList();
      }}
    />
  );
}
