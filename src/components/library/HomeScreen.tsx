// The home tab: the whole library, below the books that were read last and the ways into parts of it.

import { type Theme, useTheme } from "expo-router/react-navigation";
import { useMemo } from "react";
import { StyleSheet, View } from "react-native";
import { RefreshControl } from "@/device/refreshControl";
import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { useT } from "@/locales/i18n";
import { type LibraryEntry, useBookStore } from "@/stores/bookStore";
import { useManagerStore } from "@/stores/managerStore";
import { EmptyGeneralPage } from "../base/EmptyGeneralPage";
import { Text } from "../base/Text";
import { BookList, outsideCard } from "./BookList";
import { HomeMenu } from "./HomeMenu";
import { SIDE_MARGIN } from "./listLayout";
import { RecentBanner } from "./RecentBanner";
import { useLaunch } from "./useLaunch";
import { useLibrary } from "./useLibrary";

export function HomeScreen() {
  const t = useT();
  const { colors } = useTheme();
  const isLoaded = useLibrary();
  useLaunch();
  const entries = useHomeEntries();
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  const isSyncing = useManagerStore((state) => state.refreshing);
  const isQuiet = isOn("hideSyncProgress");
  return (
    <BookList
      books={entries}
      headerComponent={<Header hasBooks={entries.length > 0} />}
      footerComponent={isLoaded ? <Footer count={entries.length} /> : undefined}
      refreshControl={
        isEinkMode ? undefined : (
          <RefreshControl
            refreshing={isSyncing && !isQuiet}
            onRefresh={() => useManagerStore.getState().setRefreshing(true)}
            title={t("Pull to refresh...")}
            tintColor={colors.text}
          />
        )
      }
    />
  );
}

/** The library, or what of it stands on no shelf. */
function useHomeEntries(): readonly LibraryEntry[] {
  const books = useBookStore((state) => state.books);
  const isHideShelfBook = useManagerStore((state) => state.isHideShelfBook);
  const shelfList = useManagerStore((state) => state.shelfList);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the store says when the shelves have changed
  return useMemo(() => {
    if (!isHideShelfBook) return books;
    const onShelf = new Set(Object.values(ConfigService.getAllMapConfig("shelfList")).flat());
    return books.filter(({ key }) => !onShelf.has(key));
  }, [books, isHideShelfBook, shelfList]);
}

function Header({ hasBooks }: { hasBooks: boolean }) {
  const { colors } = useTheme();
  return (
    <View style={[outsideCard, { backgroundColor: colors.background }]}>
      <RecentBanner />
      <HomeMenu />
      {hasBooks && <View style={[styles.edge, styles.top, edgeColors(colors)]} />}
    </View>
  );
}

function Footer({ count }: { count: number }) {
  const t = useT();
  const { colors } = useTheme();
  return (
    <View style={[outsideCard, { backgroundColor: colors.background }]}>
      {count === 0 ? (
        <EmptyGeneralPage title="Empty book list" isShowButton />
      ) : (
        <>
          <View style={[styles.edge, styles.bottom, edgeColors(colors)]} />
          <Text style={styles.total}>{t("Total books", { count })}</Text>
        </>
      )}
    </View>
  );
}

const edgeColors = ({ card, border }: Theme["colors"]) => ({
  backgroundColor: card,
  borderColor: border,
});

const styles = StyleSheet.create({
  edge: { height: 12, marginHorizontal: SIDE_MARGIN, borderWidth: 1 },
  top: { borderBottomWidth: 0, borderTopStartRadius: 16, borderTopEndRadius: 16 },
  bottom: { borderTopWidth: 0, borderBottomStartRadius: 16, borderBottomEndRadius: 16 },
  total: { textAlign: "center", opacity: 0.5, paddingVertical: 20 },
});
