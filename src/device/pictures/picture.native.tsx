// Pictures of lists, and whole ones.

import { Image, StyleSheet } from "react-native";
import type { PictureProps, WholePictureProps } from "./picture";

/** It fills its box, and what does not fit is cut off. People hear nothing of it: what is beside it says the same. */
export function Picture({ source, width, height, radius = 0, border }: PictureProps) {
  // Covers are made for paper, and some are see-through.
  const backgroundColor = source.startsWith("data:image/svg") ? undefined : "white";
  const line = border ? { borderWidth: 1, borderColor: border } : undefined;
  return (
    <Image
      source={{ uri: source }}
      accessible={false}
      resizeMode="cover"
      style={[{ width, height, borderRadius: radius, backgroundColor }, line]}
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
