import { useTheme } from "expo-router/react-navigation";
import { type ReactElement, useState } from "react";
import type { RefreshControlProps } from "react-native";
import { RefreshControl } from "@/device/screen/refreshControl";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { startSync } from "@/stores/requestSync";

/**
 * The pull-to-refresh control that starts a sync, for signed-in users. If `isQuiet` is set, it shows no progress.
 */
export function usePullToSync(isQuiet = false): ReactElement<RefreshControlProps> | undefined {
  const t = useT();
  const { colors } = useTheme();
  const isAuthed = useManagerStore((state) => state.isAuthed);
  const isSyncing = useManagerStore((state) => state.refreshing);
  // The control only shows syncs that were started by pulling. For others, such as after reading, it would move the
  // list while the user is pressing something.
  const [isPulled, setPulled] = useState(false);
  if (isPulled && !isSyncing) setPulled(false);
  if (!isAuthed) return undefined;
  return (
    <RefreshControl
      refreshing={isPulled && isSyncing && !isQuiet}
      onRefresh={() => {
        startSync();
        setPulled(true);
      }}
      title={t("Pull to refresh...")}
      tintColor={colors.text}
    />
  );
}
