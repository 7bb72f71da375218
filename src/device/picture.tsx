// A picture of a list: one element that decodes beside the app's thread, where an image view would be several.

import type { CSSProperties } from "react";
import type { ImageSourcePropType } from "react-native";

interface PictureProps {
  /** An address that the page can load, or a picture that the app was built with. */
  source: string | ImageSourcePropType;
  width: number;
  height: number;
  radius?: number;
}

/** It fills its box, and what does not fit is cut off. People hear nothing of it: what is beside it says the same. */
export function Picture({ source, width, height, radius = 0 }: PictureProps) {
  const style: CSSProperties = {
    display: "block",
    // As every view of the app: what comes later lies above.
    position: "relative",
    objectFit: "cover",
    width,
    height,
    borderRadius: radius,
  };
  return <img src={addressOf(source)} alt="" decoding="async" draggable={false} style={style} />;
}

function addressOf(source: PictureProps["source"]): string | undefined {
  if (typeof source === "string") return source;
  return typeof source === "object" && "uri" in source ? source.uri : undefined;
}
