// The settings screen for sorting and hiding the readers' floating buttons. The reader stacks them from bottom to top,
// so the list is reversed to match.

import { useTheme } from "expo-router/react-navigation";
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { ConfigService } from "@/kit/settings/configService";
import { FloatingButtonList, orderFloatingButtons, sortVisibleButtons } from "@/kit/settings/floatingButtons";
import { translateIfKnown, useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { Text } from "../base/Text";
import { SwitchWrapper } from "../options/SwitchWrapper";
import { OrderEditor } from "./OrderEditor";
import { SectionTitle } from "./SectionTitle";

/**
 * Edits two things together: the order of all floating buttons and the set of those that are
 * hidden. The sortable list shows only the visible ones, reversed, and each new arrangement is
 * reversed back before it is merged into the full order. Below it, a switch for each button adds
 * its id to the hidden set or removes it. The order and the set are local state until the user
 * confirms; then `save` stores both. A button without an entry in FloatingButtonList is labelled
 * with its id.
 */
const titleOf = (id: string) => FloatingButtonList.find((button) => button.id === id)?.title ?? id;

export function SortButtonScreen() {
  const t = useT();
  const { colors } = useTheme();
  const storedOrder = useManagerStore((state) => state.sortedFloatingButtonList);
  const storedHidden = useManagerStore((state) => state.hiddenFloatingButtonList);
  // The stored lists are read only for the first render. Later changes in the store don't disturb
  // an arrangement that is being edited.
  const [order, setOrder] = useState(() => orderFloatingButtons(storedOrder));
  const [hidden, setHidden] = useState<ReadonlySet<string>>(() => new Set(storedHidden));
  // Derived on each render, so a hidden button leaves the list at once but keeps its place in
  // `order`. With the order a, b, c and b hidden, this is a, c, and the editor shows c, a.
  const visible = order.filter((id) => !hidden.has(id));

  const toggle = (id: string, isOn: boolean) => {
    // A new Set is needed, because React ignores a state update with the same object. Changing
    // `hidden` in place would leave the list and the switches as they were.
    const others = [...hidden].filter((other) => other !== id);
    setHidden(new Set(isOn ? others : [...others, id]));
  };
  const save = () => {
    // `order` is stored with the hidden buttons included, so that their positions aren't lost. The
    // hidden ones are then picked from it, which leaves out any hidden id that isn't in the order.
    ConfigService.setAllListConfig(order, "sortedFloatingButtonList");
    ConfigService.setAllListConfig(
      order.filter((id) => hidden.has(id)),
      "hiddenFloatingButtonList",
    );
    // Runs after both lists are stored, to bring the store's copies in line with them.
    useManagerStore.getState().fetchSortedFloatingButtonList();
    useManagerStore.getState().fetchHiddenFloatingButtonList();
  };

  return (
    <OrderEditor
      title="Floating button layout"
      rows={visible.toReversed()}
      labelOf={(id) => translateIfKnown(titleOf(id))}
      onSort={(rows) => setOrder(sortVisibleButtons(order, hidden, rows.toReversed()))}
      onConfirm={save}
      header={
        <>
          <SectionTitle title="Sort" />
          {visible.length === 0 && <Text style={styles.hint}>{t("No visible buttons")}</Text>}
        </>
      }
      footer={
        <>
          <SectionTitle title="Show / Hide" />
          <View style={[styles.card, { backgroundColor: colors.card, borderColor: colors.border }]}>
            {FloatingButtonList.map(({ id, title, label }) => (
              <SwitchWrapper
                key={id}
                title={title}
                mode={`isShowFloatingButton${label}`}
                value={!hidden.has(id)}
                handleSwitch={(value) => toggle(id, value === "yes")}
              />
            ))}
          </View>
        </>
      }
    />
  );
}

const styles = StyleSheet.create({
  card: { borderWidth: 1, borderRadius: 12, paddingHorizontal: 16 },
  hint: { opacity: 0.6, marginBottom: 12 },
});
