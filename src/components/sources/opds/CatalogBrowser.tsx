// One catalogue: its folders, its books and its search.

import { useRef, useState } from "react";
import { ActivityIndicator, FlatList, StyleSheet, View } from "react-native";
import { useStore } from "zustand";
import { Button } from "@/components/base/Button";
import { ListRow } from "@/components/base/ListRow";
import { SearchField } from "@/components/base/SearchField";
import { outOfReach } from "@/device/screen/outOfReach";
import { leadsToFeed, type OPDSEntry } from "@/kit/opds/feed";
import { useT } from "@/locales/i18n";
import { SourceNotice } from "../SourceNotice";
import { SourceScreen } from "../SourceScreen";
import { AuthenticatedImage } from "./AuthenticatedImage";
import type { CatalogWalk } from "./catalogWalk";
import { EntryDetail } from "./EntryDetail";

interface CatalogBrowserProps {
  /**
   * Created and opened by the caller; the levels, the page and the requests belong to it, and this
   * component only draws its state.
   */
  walk: CatalogWalk;
  /** For a catalogue with a login. */
  askForPassword?: () => void;
  /**
   * Called when "back" is pressed at the catalogue's root.
   */
  onClose: () => void;
}

export function CatalogBrowser({ walk, askForPassword, onClose }: CatalogBrowserProps) {
  const t = useT();
  const { levels, feed, failure, isLockedOut, isLoadingMore } = useStore(walk.state);
  const [selected, setSelected] = useState<OPDSEntry | null>(null);
  // A ref, because typing need not draw the screen again: the text is read only when the search is
  // sent.
  const query = useRef("");
  // With the levels root and "Fiction", back() loads the root again and answers true. With the
  // root alone it answers false, so the browser closes; back() has by then outdated the running
  // request, whose late answer is dropped.
  const handleBack = () => walk.back() || onClose();
  // A search empties `feed`, which takes the field off the screen until the results bring it back
  // blank. The ref is emptied to match, or the next search could send the old words.
  const search = () => {
    void walk.search(query.current);
    query.current = "";
  };

  const row = (entry: OPDSEntry) => {
    // An entry counts as a folder only if it also has a link that leads to a feed. A navigation
    // entry without one is drawn as a book and opens its details.
    const target = entry.isNavigation && entry.links.find(leadsToFeed);
    if (target)
      return (
        <ListRow
          icon="folder"
          label={entry.title}
          leadsOn
          onPress={() => walk.open(entry.title, target.href)}
        />
      );
    return (
      <ListRow
        icon={<AuthenticatedImage src={entry.thumbnailUrl} auth={walk.auth} width={44} height={62} />}
        label={entry.title}
        detail={entry.authors.join(", ")}
        leadsOn
        onPress={() => setSelected(entry)}
      />
    );
  };

  // Four cases share the space: a page with entries gives the list, a failure gives its text,
  // neither page nor failure means waiting, and a page without entries reads "Empty". Rows are
  // keyed by position, which holds because loadMore only appends to the entries.
  return (
    <View style={styles.fill}>
      {/* It keeps its place beneath a book's details. */}
      <View style={[styles.fill, selected && styles.covered]} aria-hidden={!!selected}>
        <SourceScreen
          title={levels.at(-1)?.title ?? t("From OPDS")}
          subtitle="Import books from OPDS catalogs"
          onBack={handleBack}
          footer={<Button label={t("Back to parent")} icon="corner-left-up" onPress={handleBack} />}
        >
          {!!feed?.searchTemplate && (
            <SearchField
              placeholder={t("Search in catalog...")}
              onChangeText={(text) => (query.current = text)}
              onSearch={search}
            />
          )}
          {feed?.entries.length ? (
            <FlatList
              data={feed.entries}
              keyExtractor={(_, at) => String(at)}
              renderItem={({ item }) => row(item)}
              onEndReached={() => walk.loadMore()}
              onEndReachedThreshold={0.3}
              keyboardShouldPersistTaps="handled"
              ListFooterComponent={
                isLoadingMore ? <ActivityIndicator aria-label={t("Loading")} style={styles.more} /> : null
              }
            />
          ) : (
            <SourceNotice
              isEmpty={!failure}
              isWaiting={!feed && !failure}
              text={failure || t(feed ? "Empty" : "Loading...")}
            >
              {isLockedOut && !!askForPassword && (
                <Button kind="primary" label={t("Enter password")} onPress={askForPassword} />
              )}
            </SourceNotice>
          )}
        </SourceScreen>
      </View>
      {selected && (
        <View style={StyleSheet.absoluteFill}>
          <EntryDetail entry={selected} auth={walk.auth} onBack={() => setSelected(null)} />
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 }, covered: outOfReach, more: { padding: 16 } });
