// One entry of the settings tab.

import FontAwesome from "@expo/vector-icons/FontAwesome";
import Ionicons from "@expo/vector-icons/Ionicons";
import { useTheme } from "expo-router/react-navigation";
import { Pressable, StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { Chevron } from "../base/Chevron";
import { Text } from "../base/Text";
import { themes } from "../base/themes";
import { openEntry } from "./entryActions";
import { type SettingId, SettingOptionConfig } from "./entryTable";

export function SettingItem({ id }: { id: SettingId }) {
  const t = useT();
  const { colors } = useTheme();
  const isDark = useManagerStore((state) => state.isDarkMode);
  const unread = useManagerStore((state) => state.unreadNotificationCount);
  const { icon, title, theme, size, href } = SettingOptionConfig[id];
  const tint = isDark ? themes[theme].darkText : themes[theme].text;
  const badge = id === "feedback" && unread > 0 ? unread : 0;

  return (
    <Pressable
      role={href ? "link" : "button"}
      aria-label={badge ? `${t(title)} (${badge})` : t(title)}
      onPress={() => openEntry(id)}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <View style={styles.icon}>
        {icon === "albums" ? (
          <Ionicons name={icon} size={size} color={tint} />
        ) : (
          <FontAwesome name={icon} size={size} color={tint} />
        )}
      </View>
      <Text numberOfLines={2} style={styles.title}>
        {t(title)}
      </Text>
      {badge > 0 && <Text style={styles.badge}>{badge}</Text>}
      <Chevron color={colors.notification} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", minHeight: 52, gap: 12, paddingHorizontal: 16 },
  pressed: { opacity: 0.5 },
  icon: { width: 28, alignItems: "center" },
  title: { flex: 1, minWidth: 0, fontSize: 16 },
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
