// The backgrounds on the storage server as thumbnails, which load when they become visible.

import Feather from "@expo/vector-icons/Feather";
import { useCallback, useEffect, useState } from "react";
import { FlatList, Image, StyleSheet, type ViewToken } from "react-native";
import { type FeaturedBackground, featuredBackgrounds } from "@/kit/config/featuredBackgrounds";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { Button } from "../../base/Button";
import { useGoBack } from "../../base/ScreenHeader";
import { Touchable } from "../../base/Touchable";
import { PageFrame, pageColumn } from "../../settings/PageFrame";
import { storageHost } from "../storageHost";
import { BackgroundPreview } from "./BackgroundPreview";
import { downloadBackground, fetchBackgrounds } from "./backgrounds";

/**
 * Shows a grid of two columns in which each tile starts as an icon and gets its thumbnail once
 * `renderLimit` reaches its index. Scrolling raises that limit through `followSight`. Tapping a
 * tile sets `shown`, which opens the preview over the grid, and the preview's button runs
 * `download`. Running downloads are tracked here, while finished ones are known from the reader
 * store. This object lives outside the component because FlatList does not accept a changed
 * viewability configuration.
 */
const viewability = { itemVisiblePercentThreshold: 10 };

export function FeaturedBGScreen() {
  const t = useT();
  const goBack = useGoBack();
  const host = storageHost(useManagerStore((state) => state.isAuthed));
  // The limit is an index and is inclusive: 11 allows the tiles 0 to 11, which are the six rows
  // rendered at first.
  const [renderLimit, setRenderLimit] = useState(11);
  const [shown, setShown] = useState<FeaturedBackground | null>(null);
  const [downloading, setDownloading] = useState<readonly FeaturedBackground[]>([]);
  useEffect(fetchBackgrounds, []);

  // FlatList throws an error if this callback changes while it is mounted, so the dependencies
  // stay empty and the limit is read through the updater.
  const followSight = useCallback(({ viewableItems }: { viewableItems: ViewToken[] }) => {
    // Adding 2 loads one row ahead: with the limit at 11 and the tiles 10 to 13 visible, the new
    // limit is 15. The old limit takes part in the maximum, so scrolling back does not remove
    // thumbnails.
    setRenderLimit((limit) => Math.max(limit, ...viewableItems.map(({ index }) => (index ?? 0) + 2)));
  }, []);
  const download = async (entry: FeaturedBackground) => {
    // Several downloads can overlap, so both updates start from the latest list instead of the one
    // seen at the tap.
    setDownloading((others) => [...others, entry]);
    // This reports a failure in a toast and does not reject, so the entry is taken off the list
    // afterwards in that case too.
    await downloadBackground(entry);
    setDownloading((all) => all.filter((other) => other !== entry));
  };

  return (
    <PageFrame title="Featured backgrounds" action={<Button label={t("Exit")} onPress={goBack} />}>
      <FlatList
        data={featuredBackgrounds}
        numColumns={2}
        renderItem={({ item, index }: { item: FeaturedBackground; index: number }) => (
          <Touchable
            aria-label={`${t("Background image")} ${item.number}`}
            onPress={() => setShown(item)}
            style={styles.tile}
          >
            <Feather name="image" size={28} color="rgba(128,128,128,0.5)" />
            {index <= renderLimit && (
              <Image
                source={{ uri: host + item.thumbnail }}
                fadeDuration={0}
                style={StyleSheet.absoluteFill}
                alt=""
              />
            )}
          </Touchable>
        )}
        onViewableItemsChanged={followSight}
        viewabilityConfig={viewability}
        // Both numbers are in rows of two thumbnails.
        initialNumToRender={6}
        maxToRenderPerBatch={1}
        windowSize={15}
        removeClippedSubviews
        columnWrapperStyle={styles.row}
        contentContainerStyle={styles.grid}
      />
      {shown && (
        <BackgroundPreview
          id={shown.id}
          address={host + shown.picture}
          isDownloading={downloading.includes(shown)}
          onDownload={() => download(shown)}
          onClose={() => setShown(null)}
        />
      )}
    </PageFrame>
  );
}

/**
 * The ratio is 9 to 16, like an upright phone screen: a tile 180 wide is 320 high.
 */
const styles = StyleSheet.create({
  grid: { ...pageColumn, paddingHorizontal: 20, paddingBottom: 26 },
  row: { gap: 14, paddingBottom: 14 },
  tile: {
    flex: 1,
    aspectRatio: 0.5625,
    alignItems: "center",
    justifyContent: "center",
    overflow: "hidden",
    borderRadius: 12,
    borderWidth: 1,
    borderColor: "rgba(128,128,128,0.25)",
    backgroundColor: "rgba(128,128,128,0.15)",
  },
});
