// Arranges the tabs; two of them can be hidden.

import { useTheme } from "expo-router/react-navigation";
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { ConfigService } from "@/kit/settings/configService";
import type { SwitchKey } from "@/kit/settings/readerSettings";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { Button } from "../base/Button";
import { Text } from "../base/Text";
import { TabConfig } from "../base/tabConfig";
import { SwitchWrapper } from "../options/SwitchWrapper";
import { OrderEditor } from "./OrderEditor";

/** The tabs that can be hidden, with the setting of their switch. */
const switches: Readonly<Record<string, SwitchKey>> = { Note: "isShowNote", Shelf: "isShowShelf" };

/**
 * Builds the state of the editor from the stored list. An empty list means that nothing has been
 * arranged yet: the tabs of TabConfig are used in their own order and none is hidden. Otherwise a
 * tab with a switch counts as hidden if the list lacks it, so ["Note"] gives `hidden` ["Shelf"].
 */
const startOf = (stored: readonly string[]) => ({
  stored,
  order: stored.length > 0 ? stored : TabConfig.map(({ title }): string => title),
  hidden: Object.keys(switches).filter((tab) => stored.length > 0 && !stored.includes(tab)),
});

/**
 * Keeps the order and the hidden tabs as one state, `work`, together with the stored list they
 * were made from. Edits change only `work`; `save` writes the list.
 */
export function TabEditor() {
  const t = useT();
  const stored = useManagerStore((state) => state.sortedTabList);
  const [work, setWork] = useState(() => startOf(stored));
  // Starts again when the store holds another list, for example after a fetch, and drops unsaved
  // edits. React allows a state update during rendering if a condition ends it; here `work.stored`
  // equals `stored` on the next pass. Each edit must therefore keep `stored` in `work`.
  if (work.stored !== stored) setWork(startOf(stored));
  const { order, hidden } = work;
  const shown = order.filter((tab) => !hidden.includes(tab));

  // The tab stays in `order`, so showing it again before any sorting puts it back in its old
  // place.
  const hide = (tab: string) => setWork({ ...work, hidden: [...hidden, tab] });
  const show = (tab: string) => {
    // The plus button of a hidden tab gets here without its switch, so the switch's setting has to
    // be set as well. Otherwise the switch could come back turned off.
    if (switches[tab]) ConfigService.setReaderConfig(switches[tab], "yes");
    // A tab that is missing from `order` is added at the end; the Set keeps one that is still
    // there from appearing twice. Tabs go missing when the stored list lacks them, or when sorting
    // replaces `order` with the visible rows.
    setWork({
      stored,
      order: [...new Set([...order, tab])],
      hidden: hidden.filter((other) => other !== tab),
    });
  };
  const save = () => {
    // Hidden tabs are stored by leaving them out, which is how startOf recognizes them.
    ConfigService.setAllListConfig([...new Set(shown)], "sortedTabList");
    useManagerStore.getState().fetchSortedTabList();
  };

  return (
    <OrderEditor
      title="Tab layout"
      rows={shown}
      labelOf={t}
      onSort={(sorted) => setWork({ ...work, order: sorted })}
      onConfirm={save}
      renderControl={(tab) =>
        switches[tab] ? (
          <SwitchWrapper
            title={tab}
            mode={switches[tab]}
            defaultValue="yes"
            handleSwitch={(value) => (value === "yes" ? show(tab) : hide(tab))}
          />
        ) : null
      }
      footer={
        <View style={styles.hidden}>
          {Object.keys(switches)
            .filter((tab) => hidden.includes(tab))
            .map((tab) => (
              <HiddenTab key={tab} title={tab} onAdd={() => show(tab)} />
            ))}
        </View>
      }
    />
  );
}

/**
 * The button has only an icon, so its label names both the action and the tab.
 */
function HiddenTab({ title, onAdd }: { title: string; onAdd: () => void }) {
  const t = useT();
  const { colors } = useTheme();
  return (
    <View style={[styles.card, { backgroundColor: colors.card, borderColor: colors.border }]}>
      <Text style={styles.label}>{t(title)}</Text>
      <Button kind="icon" icon="plus" label={`${t("Add")}: ${t(title)}`} onPress={onAdd} />
    </View>
  );
}

const styles = StyleSheet.create({
  hidden: { marginTop: 20, gap: 10 },
  card: {
    height: 55,
    flexDirection: "row",
    alignItems: "center",
    paddingStart: 16,
    paddingEnd: 4,
    borderWidth: 1,
    borderRadius: 12,
  },
  label: { flex: 1, fontSize: 16 },
});
