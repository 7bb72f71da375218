import { useTheme } from "expo-router/react-navigation";
import type { ReactElement } from "react";
import type { RefreshControlProps } from "react-native";
import { RefreshControl } from "@/device/screen/refreshControl";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";

/** The control of a list that asks for a sync when it is pulled down. A quiet one does not show that it runs. */
export function usePullToSync(isQuiet = false): ReactElement<RefreshControlProps> {
  const t = useT();
  const { colors } = useTheme();
  const isSyncing = useManagerStore((state) => state.refreshing);
  return (
    <RefreshControl
      refreshing={isSyncing && !isQuiet}
      onRefresh={() => useManagerStore.getState().setRefreshing(true)}
      title={t("Pull to refresh...")}
      tintColor={colors.text}
    />
  );
}
