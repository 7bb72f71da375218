// The user's background image for the pages.

import { Image, StyleSheet } from "react-native";
import { pictureOf } from "@/components/customise/backgrounds/backgrounds";
import { useReaderStore } from "@/stores/readerStore";

export function PageBackgroundImage() {
  const name = useReaderStore((state) => state.backgroundImage);
  const source = name ? pictureOf(name) : undefined;
  return source ? <Image source={source} resizeMode="cover" style={styles.picture} alt="" /> : null;
}

// Without these sizes, a built-in image would have its own.
const styles = StyleSheet.create({ picture: { position: "absolute", width: "100%", height: "100%" } });
