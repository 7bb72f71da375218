// The turned-over part of a page curl, with its three shadows. It animates only transforms and opacity, so no frame
// needs a layout.

import { useId } from "react";
import { type ColorValue, StyleSheet, View } from "react-native";
import Animated, { interpolate, type SharedValue, useAnimatedStyle } from "react-native-reanimated";
import Svg, { Defs, LinearGradient, Rect, Stop } from "react-native-svg";
import { clamp } from "./turnStyles";

/**
 * The geometry of a page curled by 0 (flat) to 180 degrees (turned over): the width of its flat part, and the edges of
 * the flap.
 */
export function curlGeometry(degrees: number, width: number) {
  "worklet";
  const edge = width * (1 - degrees / 120);
  return {
    flat: Math.max(0, Math.floor(width - ((width + 20) * clamp(degrees, 0, 160)) / 160)),
    edge,
    fold: edge + (width * degrees) / 360,
  };
}

interface PageCurlProps {
  degrees: Pick<SharedValue<number>, "value">;
  width: number;
  /** The page's background colour. */
  color: ColorValue;
}

export function PageCurl({ degrees, width, color }: PageCurlProps) {
  const edgeShadow = 0.02 * width;
  const flap = useAnimatedStyle(() => ({
    transform: [{ translateX: curlGeometry(degrees.value, width).edge }, { scaleX: degrees.value / 180 }],
  }));
  const onFlap = useAnimatedStyle(() => ({
    opacity: interpolate(degrees.value, [0, 130, 180], [1, 0.5, 0]),
  }));
  const beyondFold = useAnimatedStyle(() => ({
    opacity: interpolate(degrees.value, [0, 15, 90, 165, 180], [0, 0.6, 0.6, 0, 0]),
    transform: [{ translateX: curlGeometry(degrees.value, width).fold }],
  }));
  const beforeEdge = useAnimatedStyle(() => ({
    opacity: interpolate(degrees.value, [0, 30, 55, 180], [0, 0, 1, 0]),
    transform: [{ translateX: curlGeometry(degrees.value, width).edge - edgeShadow }],
  }));
  return (
    <View style={StyleSheet.absoluteFill}>
      <Animated.View style={[styles.strip, { width: edgeShadow }, beforeEdge]}>
        <Shadow shades={[0, 0, 0.2, 0.6]} />
      </Animated.View>
      <Animated.View style={[styles.strip, { width: 40 }, beyondFold]}>
        <Shadow shades={[0.6, 0.3, 0.2, 0]} />
      </Animated.View>
      <Animated.View style={[styles.strip, { width: width / 2, backgroundColor: color }, flap]}>
        <Animated.View style={[StyleSheet.absoluteFill, onFlap]}>
          <Shadow shades={[0, 0, 0, 0.2, 0.7]} />
        </Animated.View>
      </Animated.View>
    </View>
  );
}

/** A horizontal gradient of black with these opacities. */
function Shadow({ shades }: { shades: readonly number[] }) {
  const id = useId().replace(/\W/g, "");
  const stops = shades.map((shade, at) => ({ shade, offset: at / (shades.length - 1) }));
  return (
    <Svg width="100%" height="100%">
      <Defs>
        <LinearGradient id={id} x1={0} y1={0} x2={1} y2={0}>
          {stops.map(({ shade, offset }) => (
            <Stop key={offset} offset={offset} stopColor="black" stopOpacity={shade} />
          ))}
        </LinearGradient>
      </Defs>
      <Rect width="100%" height="100%" fill={`url(#${id})`} />
    </Svg>
  );
}

const styles = StyleSheet.create({
  strip: { position: "absolute", top: 0, bottom: 0, left: 0, transformOrigin: "left" },
});
