// A catalogue's picture, which may lie behind its login. A book's sign stands in its place until it is there.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { Image, StyleSheet, View } from "react-native";
import { useAsyncValue } from "@/components/base/useAsyncValue";
import { type CatalogAuth, hasCredentials } from "@/kit/opds/catalogAuth";
import { fetchPicture } from "@/kit/opds/opdsClient";

interface AuthenticatedImageProps {
  src: string;
  auth: CatalogAuth;
  width: number;
  height: number;
  resizeMode?: "cover" | "contain";
}

export function AuthenticatedImage({
  src,
  auth,
  width,
  height,
  resizeMode = "cover",
}: AuthenticatedImageProps) {
  const { colors } = useTheme();
  const isWeb = /^https?:/i.test(src);
  const fetched = useAsyncValue(
    async () => ({
      src,
      uri: isWeb && hasCredentials(auth) ? await fetchPicture(src, auth).catch(() => "") : "",
    }),
    [src, auth],
  );
  const isOpen = src.startsWith("data:image/") || (isWeb && !hasCredentials(auth));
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
