// A book's cover with its badges: cloud only, pinned, downloading.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { useEffect } from "react";
import { StyleSheet, View } from "react-native";
import { Picture } from "@/device/pictures/picture";
import type { Book } from "@/kit/records/records";
import { ensureThumbnail, replaceCover, useCover, useIsLocal } from "@/stores/libraryFiles";
import { useManagerStore } from "@/stores/managerStore";
import { Text } from "../base/Text";
import { COVER_HEIGHT, COVER_WIDTH, EmptyCover } from "./EmptyCover";
import { useIsPinned } from "./useIsPinned";

/**
 * Draws a book's cover in two sizes, both built from `CoverPicture` and a `DownloadVeil`.
 * `CoverPicture` shows the stored image, or a generated cover if there is none. The large size
 * adds the cloud and pin badges, while the small one leaves them to its surroundings. The order of
 * the children matters: the veil comes last and so lies over the picture and the badges.
 */
export function BookCover({ book }: { book: Book }) {
  const isLocal = useIsLocal(book);
  const isPinned = useIsPinned(book.key);
  return (
    <View style={styles.large}>
      <CoverPicture book={book} />
      {!isLocal && (
        <>
          <View style={styles.cloudCorner} />
          <Feather name="download-cloud" size={10} color="white" style={styles.cloud} />
        </>
      )}
      {isPinned && <PinBadge />}
      <DownloadVeil bookKey={book.key} fontSize={14} />
    </View>
  );
}

/**
 * The frame's `overflow: "hidden"` is needed for books without an image, whose generated cover is
 * shifted and cut to 55 by 75.
 */
export function SmallBookCover({ book }: { book: Book }) {
  return (
    <View style={styles.small}>
      <CoverPicture book={book} isSmall />
      <DownloadVeil bookKey={book.key} fontSize={11} />
    </View>
  );
}

function CoverPicture({ book, isSmall }: { book: Book; isSmall?: boolean }) {
  const { colors } = useTheme();
  const cover = useCover(book.key);
  // Runs after rendering, when the book or its cover changes, and does nothing for a book without
  // a cover.
  useEffect(() => {
    if (cover) ensureThumbnail(book.key);
  }, [book.key, cover]);
  if (cover) {
    const size = isSmall ? { width: 55, height: 75 } : { width: COVER_WIDTH, height: COVER_HEIGHT };
    return (
      <Picture
        source={cover}
        radius={4}
        border={String(colors.border)}
        onError={() => replaceCover(book.key)}
        {...size}
      />
    );
  }
  // A small generated cover is drawn at scale 0.6. The negative margins of `shifted` then pull it
  // up and towards the start, into the small frame.
  if (!isSmall) return <EmptyCover book={book} />;
  return (
    <View style={styles.shifted}>
      <EmptyCover book={book} scale={0.6} />
    </View>
  );
}

/**
 * In e-ink mode the badge has no shadow.
 */
export function PinBadge() {
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  return (
    <View style={[styles.pin, !isEinkMode && styles.pinShadow]}>
      <Feather name="arrow-up" size={11} color="#363636" />
    </View>
  );
}

/** Shows the download's progress by uncovering the image from the top. */
function DownloadVeil({ bookKey, fontSize }: { bookKey: string; fontSize: number }) {
  // No entry means that no veil is shown. A progress of 0 is different: it covers the whole image.
  const progress = useManagerStore((state) => state.bookDownloadProgress[bookKey]);
  if (progress === undefined) return null;
  // Values outside 0 to 1 would give the veil a negative height or one beyond the cover. At 0.25
  // the veil is 75% high and the label says 25%; as the veil is fixed to the bottom, the top
  // quarter is clear.
  const done = Math.min(Math.max(progress, 0), 1);
  return (
    <View role="progressbar" aria-valuenow={Math.round(done * 100)} style={StyleSheet.absoluteFill}>
      <View style={[styles.veil, { height: `${(1 - done) * 100}%` }]} />
      <View style={styles.veilLabel}>
        <Text isBold style={[styles.percent, { fontSize }]}>{`${Math.round(done * 100)}%`}</Text>
      </View>
    </View>
  );
}

/**
 * `cloudCorner` has no size of its own. Its two borders, each 28 wide, meet along a diagonal, and
 * as the top one is transparent, only the triangle at the lower start corner is visible. Positions
 * use `start` and `end`, so the badges change sides in right-to-left layouts.
 */
const styles = StyleSheet.create({
  large: { width: COVER_WIDTH, height: COVER_HEIGHT },
  small: { width: 55, height: 75, borderRadius: 4, overflow: "hidden" },
  shifted: { marginTop: -26, marginStart: -18 },
  // A triangle in the corner.
  cloudCorner: {
    position: "absolute",
    start: 0,
    bottom: 0,
    borderTopWidth: 28,
    borderStartWidth: 28,
    borderTopColor: "transparent",
    borderStartColor: "rgba(0,0,0,0.25)",
    borderBottomStartRadius: 4,
  },
  cloud: { position: "absolute", start: 3, bottom: 3 },
  pin: {
    position: "absolute",
    top: 4,
    end: 4,
    width: 14,
    height: 14,
    borderRadius: 7,
    alignItems: "center",
    justifyContent: "center",
    backgroundColor: "white",
  },
  pinShadow: { boxShadow: "0 1px 3px rgba(0,0,0,0.2)" },
  veil: {
    position: "absolute",
    start: 0,
    end: 0,
    bottom: 0,
    borderRadius: 4,
    backgroundColor: "rgba(0,0,0,0.5)",
  },
  veilLabel: { flex: 1, alignItems: "center", justifyContent: "center" },
  percent: {
    color: "white",
    textShadowColor: "rgba(0,0,0,0.75)",
    textShadowRadius: 6,
    textShadowOffset: { width: 0, height: 0 },
  },
});
