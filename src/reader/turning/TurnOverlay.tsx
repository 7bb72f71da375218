// The snapshot of the page during an animated turn: it slides away ("overlay") or shrinks behind a page curl
// ("mimical").

import { useTheme } from "expo-router/react-navigation";
import { useEffect, useRef, useState } from "react";
import { StyleSheet } from "react-native";
import Animated, {
  Easing,
  useAnimatedStyle,
  useDerivedValue,
  useSharedValue,
  withTiming,
} from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { StillPicture, type StillPictureHandle } from "@/device/pages/stillPicture";
import { useReaderStore } from "@/stores/readerStore";
import { PageBackgroundImage } from "../PageBackgroundImage";
import { PageHeaderAndFooter } from "../PageHeaderAndFooter";
import type { ReadingSession } from "../session/readingSession";
import { DrawnTurn, type TurnLayer } from "./drawnTurn";
import { curlGeometry, PageCurl } from "./PageCurl";
import { turnUnderSnapshot } from "./turnPage";
import { clamp, turnStyles } from "./turnStyles";

interface TurnOverlayProps {
  session: ReadingSession;
  kind: keyof typeof turnStyles;
  /** The web view's address. */
  uri: string;
}

/**
 * Looked up by the `curve` of a `Glide`, so each name in `Curve` needs an entry.
 */
const curves = {
  cubicOut: Easing.out(Easing.cubic),
  quadOut: Easing.out(Easing.quad),
  quadInOut: Easing.inOut(Easing.quad),
};

const nextFrame = () => new Promise<void>((resolve) => requestAnimationFrame(() => resolve()));

export function TurnOverlay({ session, kind, uri }: TurnOverlayProps) {
  const { colors } = useTheme();
  const background = useReaderStore((state) => state.backgroundColor) || colors.background;
  const picture = useRef<StillPictureHandle>(null);
  const [width, setWidth] = useState(0);
  const [isTurning, setTurning] = useState(false);
  // The effect below does not depend on the width. It reads this ref, so a new layout neither
  // leaves it with an old width nor replaces the `DrawnTurn` in the middle of a turn.
  const laidOut = useRef(width);
  laidOut.current = width;
  /** The current turn. `mirror` is -1 in right-to-left books. */
  const turn = useSharedValue({ isShown: false, step: 1, mirror: 1 });
  // The fraction of the turn that is done: 0 covers the page, 1 is gone. Finger and animation both
  // move the snapshot through this value alone, and the styles below follow it.
  const share = useSharedValue(0);

  useEffect(() => {
    const layer: TurnLayer = {
      width: () => laidOut.current,
      // Without a mounted picture the answer is false, and `DrawnTurn` turns the page without a
      // snapshot.
      take: async () => (await picture.current?.take()) ?? false,
      cover(step) {
        // Back to the start before the layer is shown, or the snapshot would appear where the last
        // turn left it.
        share.value = 0;
        setTurning(true);
        turn.value = { isShown: true, step, mirror: session.isRightToLeft ? -1 : 1 };
        // `DrawnTurn` lets the engine turn the page as soon as this resolves. A frame callback
        // runs before its frame is painted, so it takes a second one to know that the snapshot is
        // on the screen.
        return nextFrame().then(nextFrame);
      },
      hold(held) {
        share.value = held;
      },
      glide: ({ to, duration, curve }) =>
        new Promise((resolve) => {
          // The callback runs on the UI thread, so `resolve` has to be sent back to the JavaScript
          // thread. It is also called when the animation is interrupted, so the turn does not
          // hang.
          share.value = withTiming(to, { duration, easing: curves[curve] }, () => scheduleOnRN(resolve));
        }),
      uncover() {
        // Hidden before `share` returns to 0, where the old page would cover the new one again.
        turn.value = { ...turn.value, isShown: false };
        setTurning(false);
        // The snapshot must be inside the window to be painted in time for the next turn.
        share.value = 0;
      },
    };
    const book = { isRightToLeft: () => session.isRightToLeft, turn: turnUnderSnapshot.bind(null, session) };
    const drawn = new DrawnTurn(turnStyles[kind], layer, book);
    session.drawnTurn = drawn;
    // If the picture is not ready, `prepare` tries again after twice the time: 1200, 2400, 4800,
    // 9600 and at last 19200 ms.
    drawn.prepare(600);
    return () => {
      drawn.close();
      // Leaves the field alone if another `DrawnTurn` has already taken it over.
      if (session.drawnTurn === drawn) session.drawnTurn = null;
    };
  }, [session, kind, turn, share]);

  // When turning back, the curling page is the new one, and the snapshot is the part that it has not covered yet.
  const degrees = useDerivedValue(
    () => 180 * clamp(turn.value.step > 0 ? share.value : 1 - share.value, 0, 1),
  );
  // How far the frame is moved. With a width of 400, an overlay going forwards is at -100 when
  // `share` is 0.25, and at 100 when going back. A forward curl at 90 degrees has a flat part of
  // 163, so the shift is -237 and the left 163 of the snapshot stay visible. When turning back,
  // the shift grows from 0 to 400 and uncovers the new page from the left.
  const shift = useDerivedValue(() => {
    const { step, mirror } = turn.value;
    if (kind === "overlay") return -step * mirror * clamp(share.value, 0, 1) * width;
    return mirror * (curlGeometry(degrees.value, width).flat - (step > 0 ? width : 0));
  });
  // Only the opacity changes. The picture stays mounted, so it can be taken before the next turn.
  const shown = useAnimatedStyle(() => ({ opacity: turn.value.isShown ? 1 : 0 }));
  const frame = useAnimatedStyle(() => ({ transform: [{ translateX: shift.value }] }));
  // During a curl the snapshot stays in place and is only clipped.
  const content = useAnimatedStyle(() => ({
    transform: [{ translateX: kind === "mimical" ? -shift.value : 0 }],
  }));
  // The curl is drawn for books that read from the left. A scale of -1 flips it for the others, so
  // `PageCurl` needs no direction.
  const mirrored = useAnimatedStyle(() => ({ transform: [{ scaleX: turn.value.mirror }] }));

  return (
    <Animated.View
      aria-hidden
      testID="turn-overlay"
      onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}
      style={[styles.layer, shown]}
    >
      <Animated.View style={[styles.layer, kind === "overlay" && styles.shadow, frame]}>
        <Animated.View style={[StyleSheet.absoluteFill, { backgroundColor: background }, content]}>
          <PageBackgroundImage />
          <PageHeaderAndFooter session={session} isHeld={isTurning} />
          <StillPicture ref={picture} uri={uri} />
        </Animated.View>
      </Animated.View>
      {kind === "mimical" && (
        <Animated.View style={[StyleSheet.absoluteFill, mirrored]}>
          <PageCurl degrees={degrees} width={width} color={background} />
        </Animated.View>
      )}
    </Animated.View>
  );
}

/**
 * The hidden overflow cuts the snapshot at the frame's edge during a curl. Without `pointerEvents:
 * "none"`, the layer would catch touches meant for the page, even while it is transparent.
 */
const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, overflow: "hidden", pointerEvents: "none" },
  shadow: { boxShadow: "0 0 16px rgba(0,0,0,0.35)" },
});
