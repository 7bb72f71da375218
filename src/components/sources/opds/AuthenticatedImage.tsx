// A catalogue's picture, which may lie behind its login. A book's sign stands in its place until it is there.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { useEffect, useRef } from "react";
import { Image, StyleSheet, View } from "react-native";
import { useAsyncValue } from "@/components/base/useAsyncValue";
import type { CatalogAuth } from "@/kit/opds/catalogAuth";
import { isShownAsIs, showablePicture } from "./catalogPictures";

interface AuthenticatedImageProps {
  src: string;
  auth: CatalogAuth;
  width: number;
  height: number;
  resizeMode?: "cover" | "contain";
  /** Before the pictures of the list from which it was opened. */
  goesFirst?: boolean;
}

/**
 * Pictures that the view may load from their own address skip the queue; the rest come through
 * showablePicture as a data URL.
 */
export function AuthenticatedImage({
  src,
  auth,
  width,
  height,
  resizeMode = "cover",
  goesFirst,
}: AuthenticatedImageProps) {
  const { colors } = useTheme();
  const isOpen = isShownAsIs(src, auth);
  // Read when a queued picture's turn comes and once more after its fetch, so a row that has left
  // the list costs no request. The effect sets it back to false because React may run an effect
  // again on the same instance.
  const isGone = useRef(false);
  useEffect(() => {
    isGone.current = false;
    return () => {
      isGone.current = true;
    };
  }, []);
  // The source travels with its answer, so that a result for an earlier `src` is not drawn for the
  // present one. A failure becomes "", which leaves the book's sign standing alone.
  const fetched = useAsyncValue(
    async () => ({
      src,
      uri: isOpen ? "" : await showablePicture(src, auth, () => !isGone.current, goesFirst).catch(() => ""),
    }),
    [src, auth],
  );
  const uri = isOpen ? src : fetched?.src === src && fetched.uri;
  return (
    <View aria-hidden style={[styles.frame, { width, height }]}>
      <Feather name="book" size={width / 2} color={colors.notification} />
      {uri ? <Image source={{ uri }} resizeMode={resizeMode} style={styles.picture} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { alignItems: "center", justifyContent: "center" },
  picture: { ...StyleSheet.absoluteFill, borderRadius: 4 },
});
