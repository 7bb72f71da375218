// Pictures of lists, and whole ones.

import { Image, StyleSheet, View } from "react-native";
import { SvgXml } from "react-native-svg";
import type { PictureProps, WholePictureProps } from "./picture";

export const isDecodedOutside: boolean = true;

const drawing = "data:image/svg+xml,";

/** It fills its box, and what does not fit is cut off. People hear nothing of it: what is beside it says the same. */
export function Picture({ source, width, height, radius = 0, border, onError }: PictureProps) {
  const line = border ? { borderWidth: 1, borderColor: border } : undefined;
  const box = [{ width, height, borderRadius: radius }, line];
  // The system's own image view knows no SVG.
  if (source.startsWith(drawing)) {
    const xml = decodeURIComponent(source.slice(drawing.length));
    return (
      <View accessible={false} style={[box, styles.drawing]}>
        <SvgXml xml={xml} width="100%" height="100%" preserveAspectRatio="xMidYMid slice" />
      </View>
    );
  }
  return (
    <Image
      source={{ uri: source }}
      accessible={false}
      resizeMode="cover"
      style={[box, styles.picture]}
      onError={onError}
    />
  );
}

/** As large as it fits into the view around it. */
export function WholePicture({ source, label, onLoad, onError }: WholePictureProps) {
  return (
    <Image
      source={{ uri: source }}
      accessible
      accessibilityLabel={label}
      resizeMode="contain"
      style={StyleSheet.absoluteFill}
      onLoad={({ nativeEvent }) => onLoad(nativeEvent.source)}
      onError={onError}
    />
  );
}

const styles = StyleSheet.create({
  drawing: { overflow: "hidden" },
  // Covers are made for paper, and some are see-through.
  picture: { backgroundColor: "white" },
});
