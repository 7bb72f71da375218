// An entry of the settings tab.

import FontAwesome from "@expo/vector-icons/FontAwesome";
import Ionicons from "@expo/vector-icons/Ionicons";
import { StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { ListRow } from "../base/ListRow";
import { Text } from "../base/Text";
import { themes } from "../base/themes";
import { openEntry } from "./entryActions";
import { type SettingId, SettingOptionConfig } from "./entryTable";

/**
 * Draws one row of the settings tab from the table entry of `id`: an icon, the translated title
 * and, for "feedback" alone, the number of unread notifications. A press hands the id to
 * openEntry; here `href` only decides whether the row has the role of a link or a button. The mode
 * and the count are read from the manager store, so a change of either draws the row again.
 */
export function SettingItem({ id }: { id: SettingId }) {
  const t = useT();
  const isDark = useManagerStore((state) => state.isDarkMode);
  const unread = useManagerStore((state) => state.unreadNotificationCount);
  const { icon, title, theme, size, href } = SettingOptionConfig[id];
  const tint = isDark ? themes[theme].darkText : themes[theme].text;
  // Zero means no badge and leaves the number out of the aria-label too. With 3 unread
  // notifications, the feedback row shows 3 and its label ends in "(3)".
  const badge = id === "feedback" && unread > 0 ? unread : 0;

  return (
    <ListRow
      role={href ? "link" : "button"}
      label={t(title)}
      aria-label={badge ? `${t(title)} (${badge})` : t(title)}
      icon={
        <View style={styles.icon}>
          {icon === "albums" ? (
            <Ionicons name={icon} size={size} color={tint} />
          ) : (
            <FontAwesome name={icon} size={size} color={tint} />
          )}
        </View>
      }
      leadsOn
      onPress={() => openEntry(id)}
      style={styles.row}
    >
      {badge > 0 && <Text style={styles.badge}>{badge}</Text>}
    </ListRow>
  );
}

const styles = StyleSheet.create({
  row: { minHeight: 52, paddingHorizontal: 16 },
  icon: { width: 28, alignItems: "center" },
  badge: {
    minWidth: 20,
    borderRadius: 10,
    paddingHorizontal: 6,
    backgroundColor: "#FF3B30",
    color: "#ffffff",
    fontSize: 12,
    lineHeight: 20,
    textAlign: "center",
  },
});
