import { useTheme } from "expo-router/react-navigation";
import { type ReactElement, useState } from "react";
import type { RefreshControlProps } from "react-native";
import { RefreshControl } from "@/device/screen/refreshControl";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";

/** The control of a list that asks for a sync when it is pulled down. A quiet one does not show that it runs. */
export function usePullToSync(isQuiet = false): ReactElement<RefreshControlProps> {
  const t = useT();
  const { colors } = useTheme();
  const isSyncing = useManagerStore((state) => state.refreshing);
  // A sync that began otherwise, such as after reading, moves no book away from under the finger.
  const [isPulled, setPulled] = useState(false);
  if (isPulled && !isSyncing) setPulled(false);
  return (
    <RefreshControl
      refreshing={isPulled && isSyncing && !isQuiet}
      onRefresh={() => {
        useManagerStore.getState().setRefreshing(true);
        setPulled(true);
      }}
      title={t("Pull to refresh...")}
      tintColor={colors.text}
    />
  );
}
