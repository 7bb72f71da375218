// The settings screen for sorting the tabs. Two of them can be hidden.

import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { ConfigService } from "@/kit/settings/configService";
import type { SwitchKey } from "@/kit/settings/readerSettings";
import { translateIfKnown, useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { useManagerStore } from "@/stores/managerStore";
import { Button } from "../base/Button";
import { TabConfig } from "../base/tabConfig";
import { SwitchWrapper } from "../options/SwitchWrapper";
import { EntryCard } from "./EntryCard";
import { OrderEditor } from "./OrderEditor";

/** The tabs that can be hidden, with the key of the setting for each. */
const switches: Readonly<Record<string, { title: TextKey; mode: SwitchKey } | undefined>> = {
  Note: { title: "Note", mode: "isShowNote" },
  Shelf: { title: "Shelf", mode: "isShowShelf" },
};

/**
 * An empty stored list stands for the default: all tabs of TabConfig, none of them hidden. In any
 * other list, the absence of "Note" or "Shelf" marks that tab as hidden. From ["Shelf"] this makes
 * the order ["Shelf"] and `hidden` ["Note"].
 */
const startOf = (stored: readonly string[]) => ({
  stored,
  order: stored.length > 0 ? stored : TabConfig.map(({ title }): string => title),
  hidden: Object.keys(switches).filter((tab) => stored.length > 0 && !stored.includes(tab)),
});

/**
 * Sorting, hiding and showing all replace `work`, from which the rows and the cards below them are
 * derived. The order reaches the configuration only through `save`, whereas `show` writes the
 * switch's setting immediately.
 */
export function TabLayoutScreen() {
  const t = useT();
  const stored = useManagerStore((state) => state.sortedTabList);
  const [work, setWork] = useState(() => startOf(stored));
  // The comparison is by identity: a new array from the store discards the edits and starts from
  // that array. Because startOf puts the same array into `work`, the condition is false on the
  // next pass and rendering doesn't loop.
  if (work.stored !== stored) setWork(startOf(stored));
  const { order, hidden } = work;
  // Tabs hidden since the last sorting are still in `order` and must be filtered out here.
  const shown = order.filter((tab) => !hidden.includes(tab));

  const hide = (tab: string) => setWork({ ...work, hidden: [...hidden, tab] });
  const show = (tab: string) => {
    // Needed for the plus button, which doesn't go through the SwitchWrapper of the row.
    if (switches[tab]) ConfigService.setReaderConfig(switches[tab].mode, "yes");
    // Returns the tab to its former place if `order` still has it, and appends it otherwise. With
    // the order Note, Shelf and Note hidden, sorting the rows leaves just Shelf, so Note then
    // comes back after it.
    setWork({
      stored,
      order: [...new Set([...order, tab])],
      hidden: hidden.filter((other) => other !== tab),
    });
  };
  const save = () => {
    // Storing only the shown tabs is what hides the others. The Set drops duplicates that the
    // stored list may have held.
    ConfigService.setAllListConfig([...new Set(shown)], "sortedTabList");
    // Comes after the write, so that the store takes up the new list. If that is a new array,
    // `work` is rebuilt from it.
    useManagerStore.getState().fetchSortedTabList();
  };

  return (
    <OrderEditor
      title="Tab layout"
      rows={shown}
      labelOf={translateIfKnown}
      onSort={(sorted) => setWork({ ...work, order: sorted })}
      onConfirm={save}
      renderControl={(tab) =>
        switches[tab] ? (
          <SwitchWrapper
            {...switches[tab]}
            isTitleHidden
            handleSwitch={(value) => (value === "yes" ? show(tab) : hide(tab))}
          />
        ) : null
      }
      footer={
        <View style={styles.hidden}>
          {Object.keys(switches)
            .filter((tab) => hidden.includes(tab))
            .map((tab) => (
              <EntryCard key={tab} name={translateIfKnown(tab)}>
                <Button
                  kind="icon"
                  icon="plus"
                  label={`${t("Add")}: ${translateIfKnown(tab)}`}
                  onPress={() => show(tab)}
                />
              </EntryCard>
            ))}
        </View>
      }
    />
  );
}

const styles = StyleSheet.create({ hidden: { marginTop: 20 } });
