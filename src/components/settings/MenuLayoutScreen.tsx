// The settings screen for the text selection menu: which items it shows, and in which order.

import { useTheme } from "expo-router/react-navigation";
import { useState } from "react";
import { ConfigService } from "@/kit/settings/configService";
import { sortVisibleButtons } from "@/kit/settings/floatingButtons";
import { enabledItems, maxMenuItems, menuItemOf, readMenuLayout } from "@/kit/settings/selectedMenu";
import { translateIfKnown, useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { Button } from "../base/Button";
import { EntryCard } from "./EntryCard";
import { OrderEditor } from "./OrderEditor";
import { SectionTitle } from "./SectionTitle";

/**
 * Makes the manager store read both lists again. It must run after they are written, or the store
 * would keep the previous layout.
 */
function fetchLayout() {
  const { fetchSortedMenuList, fetchHiddenMenuList } = useManagerStore.getState();
  fetchSortedMenuList();
  fetchHiddenMenuList();
}

/**
 * Edits a local copy of the layout. Sorting, enabling and disabling only change this state;
 * nothing is stored until Confirm calls `save`, so leaving by another way discards the edits.
 */
export function MenuLayoutScreen() {
  const t = useT();
  const { colors } = useTheme();
  // Passed as a function so that the configuration is read on the first render only, and not again
  // with each edit.
  const [layout, setLayout] = useState(() =>
    readMenuLayout(
      ConfigService.getAllListConfig("sortedMenuList"),
      ConfigService.getAllListConfig("hiddenMenuList"),
    ),
  );
  // `order` holds disabled items as well, and `hidden` tells which ones they are. Keeping both
  // means that a disabled item does not lose its place.
  const { order, hidden } = layout;
  const enabled = enabledItems(layout);
  const disabled = order.filter((key) => hidden.includes(key));
  const isFull = enabled.length >= maxMenuItems;
  // A key without a known menu item is shown as the key itself, so its row still has a label.
  const labelOf = (key: string) => translateIfKnown(menuItemOf(key)?.name ?? key);

  // At the limit the layout stays unchanged and an error appears. Otherwise the key just leaves
  // `hidden`, so the item returns at its old position in `order`, not at the end.
  const enable = (key: string) => {
    if (isFull) toast.error(t("You can enable at most 6 menu items"));
    else setLayout({ order, hidden: hidden.filter((other) => other !== key) });
  };
  // Both lists are written before the store fetches them. `OrderEditor` leaves the screen
  // afterwards.
  const save = () => {
    ConfigService.setAllListConfig(order, "sortedMenuList");
    ConfigService.setAllListConfig(hidden, "hiddenMenuList");
    fetchLayout();
  };

  // Only enabled items can be sorted, so `onSort` receives a partial order, which
  // `sortVisibleButtons` combines with the full one. Storing `rows` directly would lose the
  // disabled items.
  return (
    <OrderEditor
      title="Text menu layout"
      rows={enabled}
      labelOf={labelOf}
      onSort={(rows) => setLayout({ hidden, order: sortVisibleButtons(order, new Set(hidden), rows) })}
      onConfirm={save}
      renderControl={(key) => (
        <Button
          kind="icon"
          icon="minus-circle"
          label={t("Disable {{name}}", { name: labelOf(key) })}
          onPress={() => setLayout({ order, hidden: [...hidden, key] })}
        />
      )}
      header={<SectionTitle title="Enabled" addition={`(${enabled.length}/${maxMenuItems})`} />}
      footer={
        <>
          {disabled.length > 0 && <SectionTitle title="Disabled" />}
          {disabled.map((key) => (
            <EntryCard key={key} name={labelOf(key)}>
              <Button
                kind="icon"
                icon="plus-circle"
                label={t("Add {{name}}", { name: labelOf(key) })}
                color={isFull ? colors.notification : colors.text}
                onPress={() => enable(key)}
              />
            </EntryCard>
          ))}
        </>
      }
    />
  );
}
