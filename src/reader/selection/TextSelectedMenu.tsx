// The pop-up menu for selected text.

import type { SelectionPosition } from "@engine/protocol";
import Feather from "@expo/vector-icons/Feather";
import { useRef, useState } from "react";
import { StyleSheet, useWindowDimensions, View } from "react-native";
import { MaterialIcons } from "@/components/base/MaterialIcons";
import { Text } from "@/components/base/Text";
import { Touchable } from "@/components/base/Touchable";
import { HighlightPicker } from "@/components/notes/HighlightPicker";
import { getNoteHighlightValue } from "@/kit/settings/highlightSettings";
import {
  enabledItems,
  maxMenuItems,
  menuItemOf,
  readMenuLayout,
  type SelectedMenuItem,
} from "@/kit/settings/selectedMenu";
import { isOn, setting } from "@/kit/settings/setting";
import { getHighlightValue, type HighlightValue } from "@/kit/text/highlightUtil";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import type { ReadingSession } from "../session/readingSession";
import { menuPlace, menuWidth } from "./menuPlace";
import { addNote } from "./notes";
import { selectionActions } from "./selectionActions";

/**
 * Serves both as the picker's height and as the distance the menu moves up when the picker opens
 * above the selection. With the menu at 240, it moves to 192: the picker fills 192 to 240 and the
 * row of buttons stays where it was.
 */
const pickerHeight = 48;

/**
 * Renders nothing unless the store both shows the menu and has a position for it. Closing the
 * selection therefore unmounts the menu, and the next one starts with its picker closed.
 */
export function TextSelectedMenu({ session }: { session: ReadingSession }) {
  const position = useReaderStore((state) => (state.isShowSelectionMenu ? state.menuPosition : null));
  return position && <Menu session={session} menuPosition={position} />;
}

function Menu({ session, menuPosition }: { session: ReadingSession; menuPosition: SelectionPosition }) {
  const t = useT();
  const window = useWindowDimensions();
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  const sorted = useManagerStore((state) => state.sortedMenuList);
  const hidden = useManagerStore((state) => state.hiddenMenuList);
  const margin = useReaderStore((state) => state.mobileMargin);
  /** The highlight style in the picker; null while the picker is closed. */
  const [picked, setPicked] = useState<HighlightValue | null>(null);
  // A ref rather than state, because it takes effect at once: a second tap that comes before the
  // next render is stopped too, and the text is not highlighted twice.
  const isSaving = useRef(false);

  const highlight = async (style: HighlightValue) => {
    if (isSaving.current) return;
    isSaving.current = true;
    // A successful save closes the selection and with it this menu. After a failure both stay, so
    // the flag is released below for another try.
    await addNote(session.book, style);
    isSaving.current = false;
  };
  // Highlighting has three outcomes that depend on the settings: with quick highlighting on, the
  // stored quick style is applied at once; otherwise the picker opens with the usual note style.
  // The other keys go to `selectionActions` with the text selected at the time of the press.
  const handleAction = (key: SelectedMenuItem["key"]) => {
    if (key !== "highlight") void selectionActions[key](useReaderStore.getState().selectedText);
    else if (isOn("isQuickHighlight")) void highlight(getHighlightValue(setting("quickHighlightStyle")));
    else setPicked(getNoteHighlightValue());
  };
  // The picker reports a whole style for either kind of choice, so the two are told apart by the
  // style type. From a wavy red, a wavy blue has the same type and is saved, while an underline in
  // red has another type and only updates the picker. Tapping the current colour again also saves,
  // as the type is unchanged.
  const pick = (style: HighlightValue) => {
    // Choosing another style only shows its colours; choosing a colour adds the highlight.
    if (style.styleType === picked?.styleType) void highlight(style);
    // Comes after the comparison, which needs the style that was picked before.
    setPicked(style);
  };

  const { isPaginated, reading } = session;
  // Computed on each render, so a resized window or a changed margin moves the open menu.
  const { left, top, isAbove } = menuPlace(menuPosition, { window, mode: reading.mode, isPaginated, margin });
  const textColor = isEinkMode ? "#000000" : "#ffffff";
  // Cut to the number of slots that fit: each slot takes 100 / `maxMenuItems` percent of the row,
  // so further items would run out of it. Keys without a menu item are left out when the row is
  // drawn.
  const keys = enabledItems(readMenuLayout(sorted, hidden)).slice(0, maxMenuItems);
  return (
    <View
      role="toolbar"
      style={[
        styles.menu,
        isEinkMode && styles.eink,
        isAbove && styles.upwards,
        // The open picker must not cover the selection.
        { left, top: picked && isAbove ? Math.max(0, top - pickerHeight) : top },
      ]}
    >
      <View style={styles.row}>
        {keys
          .flatMap((key) => menuItemOf(key) ?? [])
          .map((item) => (
            <Touchable
              key={item.key}
              aria-label={t(item.name)}
              onPress={() => handleAction(item.key)}
              style={styles.slot}
            >
              {item.iconType === "material" ? (
                <MaterialIcons name={item.icon} size={24} color={textColor} />
              ) : (
                <Feather name={item.icon} size={23} color={textColor} />
              )}
              <Text numberOfLines={1} maxFontSize={11} style={[styles.label, { color: textColor }]}>
                {t(item.name)}
              </Text>
            </Touchable>
          ))}
      </View>
      {picked && (
        <HighlightPicker value={picked} onValueChange={pick} textColor={textColor} style={styles.picker} />
      )}
    </View>
  );
}

/**
 * When the menu is above the selection, `upwards` reverses the column, which puts the picker over
 * the buttons instead of between them and the text.
 */
const styles = StyleSheet.create({
  menu: { position: "absolute", width: menuWidth, borderRadius: 10, backgroundColor: "#3C3C3C" },
  eink: { backgroundColor: "#ffffff", borderWidth: 1, borderColor: "#000000" },
  upwards: { flexDirection: "column-reverse" },
  row: { flexDirection: "row", height: 65, paddingHorizontal: 2 },
  slot: { width: `${100 / maxMenuItems}%`, alignItems: "center", justifyContent: "center", gap: 5 },
  label: { fontSize: 11, maxWidth: "100%" },
  picker: { height: pickerHeight, paddingHorizontal: 8 },
});
