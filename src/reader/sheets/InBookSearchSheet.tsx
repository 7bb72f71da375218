// Searches the open book. The sheet stays open while the user looks at the hits.

import type { SearchHit } from "@engine/protocol";
import { FlashList, type FlashListRef } from "@shopify/flash-list";
import { useTheme } from "expo-router/react-navigation";
import { useEffect, useRef, useState } from "react";
import { StyleSheet, type TextInput } from "react-native";
import { CircleAnimation } from "@/components/base/CircleAnimation";
import { SearchField } from "@/components/base/SearchField";
import { Text } from "@/components/base/Text";
import { Touchable } from "@/components/base/Touchable";
import { useAccent } from "@/components/base/themes";
import { buildSearchHighlightStyle } from "@/kit/settings/highlightSettings";
import { useT } from "@/locales/i18n";
import { useReaderStore } from "@/stores/readerStore";
import { WebViewUtil } from "../bridge/webViewUtil";
import { currentLocation, readLocation, savedLocation } from "../messages/position";
import { withOpacity } from "../readerColors";
import { beginJump } from "../session/jump";
import type { ReadingSession } from "../session/readingSession";
import { ReaderSheetFrame } from "./ReaderSheetFrame";
import { nearestHit, placeOfHit, splitAtTerm } from "./searchHits";

const height = 480;
/** The space between the hit and the sheet. */
const gap = 20;

/** How far the page has to move up so that the sheet does not cover the hit. */
export function liftForHit({ top, bottom }: { top: number; bottom: number }, window: number): number {
  // In a window of 800 the sheet leaves 320 free. A hit from 400 to 420 needs 420 + 20 - 320 =
  // 120. A tall one from 100 to 400 would need 100 but gets 100 - 20 = 80, so that its top stays
  // in view. A hit that ends at 200 gives a negative number, hence 0.
  return Math.max(0, Math.min(bottom + gap - (window - height), top - gap));
}

/**
 * A search passes through the store: `search` resets it and sends the command, and the hits come
 * back in `searchResult`. The list can therefore be shown while the search is still running.
 */
export function InBookSearchSheet({ session }: { session: ReadingSession }) {
  const t = useT();
  const { colors } = useTheme();
  const { book, webView } = session;
  // Null means that a search has begun and nothing has arrived yet; an empty array means that
  // there are no hits so far.
  const hits = useReaderStore((state) => state.searchResult);
  // The store's term marks a running search. The local `term` outlasts it, because the results and
  // their highlighting still need it afterwards.
  const isSearching = useReaderStore((state) => state.searchTerm !== "");
  const field = useRef<TextInput>(null);
  // A ref, so that typing does not render the list of hits again.
  const text = useRef("");
  const [term, setTerm] = useState("");
  // The way back leads to where the user was reading before the search, not to the previous hit.
  const [origin] = useState(() => savedLocation(book.key) ?? {});
  // Fixed when the sheet opens. Following a hit moves the page, and the nearest hit should still
  // be counted from where the user started.
  const [firstPage] = useState(() => currentLocation(book.key) ?? {});
  const leaveHit = () => session.screen.setState({ hit: null });
  // Empties the store on unmounting, so that the next opening does not begin with old hits.
  useEffect(() => () => useReaderStore.setState({ searchResult: [], searchTerm: "" }), []);

  const search = () => {
    const wanted = text.current.trim().toLowerCase();
    // Null instead of an empty array takes the old list off the screen. The next one is mounted
    // afresh, with no selected hit and its own scroll position.
    useReaderStore.setState({ searchResult: null, searchTerm: wanted });
    setTerm(wanted);
    WebViewUtil.doSearch(webView, wanted);
  };
  const follow = (hit: SearchHit) => {
    // Each hit passes the same origin, so after three hits the way back still leads to the first
    // place.
    beginJump(origin);
    WebViewUtil.goToPosition(webView, placeOfHit(hit));
    // The engine runs commands in order.
    WebViewUtil.highlightSearchNode(webView, term, buildSearchHighlightStyle());
  };

  return (
    <ReaderSheetFrame
      name="inBookSearchSheet"
      title={t("Search")}
      height={height}
      onLeave={leaveHit}
      onOpen={() => field.current?.focus()}
    >
      <SearchField
        ref={field}
        placeholder={t("Search in book")}
        placeholderTextColor={withOpacity(String(colors.text), 0.5)}
        onChangeText={(typed) => {
          text.current = typed;
        }}
        onSubmitEditing={() => text.current && search()}
        onSearch={search}
      />
      {!!term && !hits && <CircleAnimation title={t("Searching, please wait...")} />}
      {isSearching && !!hits && (
        <Text role="status" style={styles.more}>
          {t("Searching, please wait...")}
        </Text>
      )}
      {!!term && hits?.length === 0 && (
        <Text role="status" style={styles.nothing}>
          {t("No results found")}
        </Text>
      )}
      {!!term && !!hits?.length && (
        <Hits
          hits={hits}
          term={term}
          isComplete={!isSearching}
          nearest={() => nearestHit(hits, firstPage)}
          onPress={follow}
        />
      )}
    </ReaderSheetFrame>
  );
}

interface HitsProps {
  hits: readonly SearchHit[];
  term: string;
  /**
   * While this is false, more hits may still be added.
   */
  isComplete: boolean;
  /** The index of the hit that the list is scrolled to once it is complete, unless the user has begun to look at it. */
  nearest: () => number;
  onPress: (hit: SearchHit) => void;
}

/**
 * The list scrolls to the nearest hit at most once: right at mounting if the search is already
 * complete, or else when it completes, provided that the user has neither scrolled nor tapped.
 */
function Hits({ hits, term, isComplete, nearest, onPress }: HitsProps) {
  const { colors } = useTheme();
  const accent = useAccent();
  const [start] = useState(() => (isComplete ? nearest() : 0));
  const [current, setCurrent] = useState<SearchHit | null>(null);
  const list = useRef<FlashListRef<SearchHit>>(null);
  // Starts as false for a complete search, because `initialScrollIndex` does the work there and
  // the effect must not scroll again.
  const isUntouched = useRef(!isComplete);
  // `nearest` is a new function with each render of the sheet, so this effect runs often. The ref
  // is what limits it to a single scroll.
  useEffect(() => {
    if (!isComplete || !isUntouched.current) return;
    isUntouched.current = false;
    const index = nearest();
    if (index > 0) void list.current?.scrollToIndex({ index, animated: false });
  }, [isComplete, nearest]);
  // `extraData` makes the rows render again when only the selection changes, as `data` is then
  // still the same array. In an excerpt the pieces at odd places are drawn bold: of "the ", "sea"
  // and " rose" it is the middle one.
  return (
    <FlashList
      ref={list}
      data={hits}
      extraData={current}
      onScroll={({ nativeEvent }) => {
        // Events at offset 0 do not count as scrolling by the user, so a list still resting at its
        // top can be moved later.
        if (nativeEvent.contentOffset.y > 0) isUntouched.current = false;
      }}
      // A short list needs no scrolling.
      initialScrollIndex={hits.length > 4 && start > 0 ? start : undefined}
      keyboardShouldPersistTaps="always"
      renderItem={({ item }) => (
        <Touchable
          aria-current={item === current}
          onPress={() => {
            // A tap counts as looking at the list, which must not slip away when the search
            // completes.
            isUntouched.current = false;
            setCurrent(item);
            onPress(item);
          }}
          style={[
            styles.hit,
            { borderColor: colors.border },
            item === current && { backgroundColor: colors.background },
          ]}
        >
          <Text style={styles.excerpt}>
            {splitAtTerm(item.excerpt.replace(/\s+/g, " "), term).map((piece, at) =>
              at % 2 ? (
                // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of one text have only their place
                <Text key={at} isBold style={[styles.excerpt, { color: accent.text }]}>
                  {piece}
                </Text>
              ) : (
                piece
              ),
            )}
          </Text>
          <Text numberOfLines={1} style={styles.chapter}>
            {readLocation(item.cfi).chapterTitle}
          </Text>
        </Touchable>
      )}
    />
  );
}

const styles = StyleSheet.create({
  more: { fontSize: 12, opacity: 0.6, textAlign: "center", paddingVertical: 4 },
  nothing: { fontSize: 16, textAlign: "center", marginTop: 60 },
  hit: { gap: 4, marginHorizontal: 8, paddingHorizontal: 12, paddingVertical: 10, borderBottomWidth: 1 },
  excerpt: { fontSize: 15 },
  chapter: { fontSize: 12, opacity: 0.6 },
});
