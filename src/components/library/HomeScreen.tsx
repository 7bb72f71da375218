// The home tab: the recently read books, the menu with the library's lists, and all books.

import { useMemo } from "react";
import { useSharedFiles } from "@/device/exchange/sharedFiles";
import { ConfigService } from "@/kit/settings/configService";
import { currentReader } from "@/services/library/currentReader";
import { navigation } from "@/services/navigation";
import { type LibraryEntry, useBookStore } from "@/stores/bookStore";
import { useManagerStore } from "@/stores/managerStore";
import { EmptyGeneralPage, type Offer } from "../base/EmptyGeneralPage";
import { importGivenFiles, startImport } from "../import/importSources";
import { BookList, TotalBooks } from "./BookList";
import { HomeMenu } from "./HomeMenu";
import { RecentBanner } from "./RecentBanner";
import { useLaunch } from "./useLaunch";
import { useLibrary } from "./useLibrary";

const firstBooks: readonly Offer[] = [
  { icon: "upload", label: "Import local books", onPress: () => startImport("local") },
  { icon: "cloud", label: "Import cloud books", onPress: () => startImport("cloud") },
];

const header = (
  <>
    <RecentBanner />
    <HomeMenu />
  </>
);

/** Returns to the home tab, unless a book is open. */
const goHome = () => currentReader() || navigation.replace("/");

export function HomeScreen() {
  const isLoaded = useBookStore((state) => state.isLoaded);
  useLibrary();
  useLaunch();
  useSharedFiles(importGivenFiles, goHome);
  const entries = useHomeEntries();
  const order = useManagerStore(({ bookSortCode }) => `${bookSortCode.sort} ${bookSortCode.order}`);
  const footer =
    entries.length > 0 ? (
      <TotalBooks count={entries.length} />
    ) : (
      <EmptyGeneralPage title="Empty book list" offers={firstBooks} />
    );
  return (
    <BookList
      books={entries}
      subject={order}
      canSync
      headerComponent={header}
      footerComponent={isLoaded && footer}
    />
  );
}

/** The entries of the whole library, or, depending on the settings, only those that are on no shelf. */
function useHomeEntries(): readonly LibraryEntry[] {
  const books = useBookStore((state) => state.books);
  const isHideShelfBook = useManagerStore((state) => state.isHideShelfBook);
  const shelfList = useManagerStore((state) => state.shelfList);
  // biome-ignore lint/correctness/useExhaustiveDependencies: `shelfList` changes with the shelves, which are read from the settings
  return useMemo(() => {
    if (!isHideShelfBook) return books;
    const onShelf = new Set(Object.values(ConfigService.getAllMapConfig("shelfList")).flat());
    return books.filter(({ key }) => !onShelf.has(key));
  }, [books, isHideShelfBook, shelfList]);
}
