// A pager for pictures: a swipe turns the page, a pinch or a double tap zooms. The page changes as soon as the finger
// lifts, so the next swipe can begin during the animation. A strip, which is much taller than wide, is fitted to the width
// and scrolled.

import {
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { type LayoutRectangle, StyleSheet, View } from "react-native";
import { Gesture, GestureDetector } from "react-native-gesture-handler";
import Animated, {
  clamp,
  Easing,
  type SharedValue,
  useAnimatedReaction,
  useAnimatedStyle,
  useSharedValue,
  withDecay,
  withTiming,
} from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { wheel } from "@/device/screen/wheel";
import { type PagePart, zoomFor } from "@/kit/text/pagePart";

export interface PagerHandle {
  /** Goes to a page: to its top, its end, or a part of it. */
  show: (index: number, part?: PagePart | "end") => void;
  /** Scrolls a strip or an enlarged picture by one screen. False when there is nothing left to scroll. */
  scroll: (step: 1 | -1) => boolean;
  /** Zooms one step in or out. */
  enlarge: (step: 1 | -1) => void;
}

interface ImagePagerProps {
  ref?: Ref<PagerHandle>;
  /** The index of the first picture. Negative when pictures were added before the one that was opened. */
  first?: number;
  count: number;
  initialIndex: number;
  /**
   * Call `onAspect` with the picture's width divided by its height: it limits how far a zoomed picture can be panned.
   */
  renderPage: (index: number, onAspect: (aspect: number) => void) => ReactNode;
  onIndexChange: (index: number) => void;
  /** Where the first page is opened. */
  initialPart?: PagePart;
  /** The user has scrolled or zoomed the page. Undefined for a page that is shown whole. */
  onPartChange?: (part: PagePart | undefined) => void;
  onTap?: () => void;
}

interface Motion {
  /** Scroll position in pages; a fraction while they move. */
  position: SharedValue<number>;
  /** The page that is zoomed and panned. */
  held: SharedValue<number>;
  zoom: SharedValue<number>;
  x: SharedValue<number>;
  y: SharedValue<number>;
}

const GAP = 16;
const GREATEST_ZOOM = 6;
const TAP_ZOOM = 2.5;
const KEY_ZOOM = 1.25;
/** Part of the screen that a key scrolls. */
const KEY_STEP = 0.9;
/** A picture at least this many times as high as wide is a strip. */
const STRIP_RATIO = 2;
/** Panning and zooming have ended after this time without movement. */
const REST_TIME = 300;
const END: PagePart = { top: 1, left: 0, width: 1, zoom: 1 };
const glide = { duration: 250, easing: Easing.out(Easing.cubic) };

export function ImagePager(props: ImagePagerProps) {
  const { ref, first = 0, count, initialIndex, renderPage, onIndexChange, onPartChange, onTap } = props;
  const last = first + count - 1;
  const [{ width, height }, setBox] = useState<Pick<LayoutRectangle, "width" | "height">>({
    width: 0,
    height: 0,
  });
  const [shown, setShown] = useState(initialIndex);
  const [aspects, setAspects] = useState<Readonly<Record<number, number>>>({});
  const page = useSharedValue(initialIndex);
  const position = useSharedValue(initialIndex);
  const held = useSharedValue(initialIndex);
  const zoom = useSharedValue(1);
  const x = useSharedValue(0);
  const y = useSharedValue(0);
  /** Where a zoom by tap or key glides to, or has ended; null once something else has moved the page. */
  const goal = useSharedValue<{ zoom: number; x: number; y: number } | null>(null);
  /** The axis of the current swipe on a strip; null until the finger has moved. */
  const axis = useSharedValue<"x" | "y" | null>(null);

  /** A picture's size at zoom 1. */
  const fitted = (index: number) => {
    "worklet";
    const aspect = aspects[index];
    if (!aspect) return { width, height };
    // On a wide screen a strip is at most as wide as the screen is high, so that whole panels are visible.
    const isStrip = aspect * STRIP_RATIO < 1;
    const fittedWidth = Math.min(width, isStrip ? Math.max(height, height * aspect) : height * aspect);
    return { width: fittedWidth, height: fittedWidth / aspect };
  };
  /** The vertical pan that shows the top of a strip; 0 for a picture that fits the screen. */
  const topPan = (index: number) => {
    "worklet";
    return Math.max(0, (fitted(index).height - height) / 2);
  };
  const hold = (index: number, isAtEnd = false) => {
    "worklet";
    goal.value = null;
    held.value = index;
    zoom.value = 1;
    x.value = 0;
    y.value = isAtEnd ? -topPan(index) : topPan(index);
  };
  /** What the user came for, or has moved to. It stays on the screen when the picture or the window gets another size. */
  const part = useRef(props.initialPart);
  const arrive = (index: number) => {
    part.current = undefined;
    setShown(index);
    onIndexChange(index);
  };

  /** How far the picture can be panned at this zoom, in both directions. */
  const room = (scale: number) => {
    "worklet";
    const size = fitted(shown);
    return {
      x: Math.max(0, (size.width * scale - width) / 2),
      y: Math.max(0, (size.height * scale - height) / 2),
    };
  };
  const motion = () => [zoom.value, x.value, y.value].join();
  /** The last motion that was not the user's, and the part that it shows. */
  const given = useRef<{ motion: string; part?: PagePart }>({ motion: "" });
  const keepPart = () => {
    goal.value = null;
    const size = fitted(shown);
    if (part.current) {
      const { top, left } = part.current;
      const scale = zoomFor(part.current, width / size.width);
      const most = room(scale);
      zoom.value = scale;
      x.value = clamp(size.width * scale * (0.5 - left) - width / 2, -most.x, most.x);
      y.value = clamp(size.height * scale * (0.5 - top) - height / 2, -most.y, most.y);
    } else if (zoom.value === 1) {
      y.value = topPan(shown);
    }
    given.current = { motion: part.current === END ? "" : motion(), part: part.current };
  };
  // The picture's size is known only once it has loaded, and the window may be resized.
  const measured = useRef({ shown, size: "" });
  const size = [width, height, aspects[shown]].join();
  useEffect(() => {
    if (measured.current.shown === shown ? measured.current.size !== size : part.current) keepPart();
    measured.current = { shown, size };
  });

  const rest = useRef<ReturnType<typeof setTimeout>>(undefined);
  const notePart = () => {
    // The motion alone is not enough: who enlarges a page and makes it whole again is back at the first one.
    const isGiven = motion() === given.current.motion && part.current === given.current.part;
    if (held.value !== shown || isGiven) return;
    const { width: across, height: down } = fitted(shown);
    // Who leaves the book while the page still glides finds it where it was going.
    const end = goal.value ?? { zoom: zoom.value, x: x.value, y: y.value };
    const scale = end.zoom;
    const isWhole = scale === 1 && topPan(shown) === 0;
    part.current = isWhole
      ? undefined
      : {
          top: 0.5 - (height / 2 + end.y) / (down * scale),
          left: 0.5 - (width / 2 + end.x) / (across * scale),
          width: width / (across * scale),
          zoom: scale,
        };
    onPartChange?.(part.current);
  };
  const latestNote = useRef(notePart);
  latestNote.current = notePart;
  const awaitRest = () => {
    clearTimeout(rest.current);
    rest.current = setTimeout(() => {
      rest.current = undefined;
      latestNote.current();
    }, REST_TIME);
  };
  // The book may be left while its page still glides. An ordinary effect would end too late: the book is closed by then.
  useLayoutEffect(
    () => () => {
      if (rest.current === undefined) return;
      clearTimeout(rest.current);
      latestNote.current();
    },
    [],
  );
  useAnimatedReaction(
    () => [zoom.value, x.value, y.value].join(),
    (now, before) => {
      if (before !== null && now !== before) scheduleOnRN(awaitRest);
    },
  );

  /** The pan offset that keeps the point under the fingers in place while the zoom changes. */
  const shiftFor = (scale: number, atX: number, atY: number) => {
    "worklet";
    const most = room(scale);
    const growth = scale / zoom.value - 1;
    return {
      x: clamp(x.value + (x.value - atX + width / 2) * growth, -most.x, most.x),
      y: clamp(y.value + (y.value - atY + height / 2) * growth, -most.y, most.y),
    };
  };
  const takeHold = () => {
    "worklet";
    goal.value = null;
    if (held.value !== page.value) hold(page.value, page.value < held.value);
  };

  const pan = Gesture.Pan()
    .averageTouches(true)
    .onStart(() => {
      takeHold();
      axis.value = null;
    })
    .onChange(({ changeX: across, changeY: down, numberOfPointers }) => {
      const most = room(zoom.value);
      // One swipe either scrolls a strip or turns the page, never both.
      const isStrip = zoom.value === 1 && most.y > 0;
      if (isStrip && !axis.value && across !== down)
        axis.value = Math.abs(down) > Math.abs(across) ? "y" : "x";
      const changeX = isStrip && axis.value === "y" ? 0 : across;
      const changeY = isStrip && axis.value === "x" ? 0 : down;
      // Panning beyond the picture's edge turns the page; panning back first brings the page back.
      const wanted = x.value + changeX + (page.value - position.value) * (width + GAP);
      x.value = clamp(wanted, -most.x, most.x);
      y.value = clamp(y.value + changeY, -most.y, most.y);
      const beyond = numberOfPointers > 1 ? 0 : (wanted - x.value) / (width + GAP);
      position.value = clamp(page.value - beyond, first, last);
    })
    .onEnd(({ translationX, velocityX, velocityY }) => {
      const most = room(zoom.value);
      const isAside = position.value !== page.value;
      const pulled = zoom.value > 1 ? (page.value - position.value) * width : translationX;
      const reach = pulled + velocityX / 5;
      const isTurned = isAside && Math.abs(reach) > Math.min(width / 3, 150) && reach * pulled > 0;
      if (isTurned) {
        page.value = clamp(page.value - Math.sign(pulled), first, last);
        scheduleOnRN(arrive, page.value);
      }
      position.value = withTiming(page.value, glide, (isDone) => isDone && takeHold());
      if (isAside) return;
      x.value = withDecay({ velocity: velocityX, clamp: [-most.x, most.x] });
      y.value = withDecay({ velocity: velocityY, clamp: [-most.y, most.y] });
    });
  const pinch = Gesture.Pinch()
    .onStart(takeHold)
    .onChange(({ scaleChange, focalX, focalY }) => {
      const scale = clamp(zoom.value * scaleChange, 1, GREATEST_ZOOM);
      const shift = shiftFor(scale, focalX, focalY);
      zoom.value = scale;
      x.value = shift.x;
      y.value = shift.y;
    });
  const zoomTo = (scale: number, atX: number, atY: number) => {
    "worklet";
    const shift = shiftFor(scale, atX, atY);
    goal.value = { zoom: scale, ...shift };
    zoom.value = withTiming(scale, glide);
    x.value = withTiming(shift.x, glide);
    y.value = withTiming(shift.y, glide);
  };
  const doubleTap = Gesture.Tap()
    .numberOfTaps(2)
    .maxDelay(250)
    .maxDistance(30)
    .onEnd((tap) => {
      takeHold();
      zoomTo(zoom.value > 1 ? 1 : TAP_ZOOM, tap.x, tap.y);
    });
  const singleTap = Gesture.Tap()
    .maxDistance(10)
    .enabled(!!onTap)
    .onEnd(() => onTap && scheduleOnRN(onTap));

  const show = (index: number, wanted?: PagePart | "end") => {
    part.current = wanted === "end" ? END : wanted;
    hold(index, wanted === "end");
    page.value = index;
    position.value = index;
    if (index === shown) keepPart();
    setShown(index);
  };
  const moveDown = (distance: number): boolean => {
    takeHold();
    const most = room(zoom.value).y;
    const wanted = clamp(y.value - distance, -most, most);
    const isMoved = Math.abs(wanted - y.value) > 1;
    y.value = wanted;
    return isMoved;
  };
  const roll = (distance: number, isNew: boolean) => {
    if (moveDown(distance) || !isNew || zoom.value !== 1) return;
    const next = clamp(shown + Math.sign(distance), first, last);
    if (next === shown) return;
    show(next, next < shown ? "end" : undefined);
    onIndexChange(next);
  };

  useImperativeHandle(ref, () => ({
    show,
    scroll: (step) => (topPan(shown) > 0 || zoom.value > 1) && moveDown(step * KEY_STEP * height),
    enlarge(step) {
      takeHold();
      zoomTo(clamp(zoom.value * KEY_ZOOM ** step, 1, GREATEST_ZOOM), width / 2, height / 2);
    },
  }));

  const near = [-2, -1, 0, 1, 2]
    .map((step) => shown + step)
    .filter((index) => index >= first && index <= last);
  return (
    <GestureDetector
      gesture={Gesture.Race(Gesture.Simultaneous(pan, pinch), Gesture.Exclusive(doubleTap, singleTap))}
    >
      <View
        {...wheel(roll)}
        style={styles.pager}
        onLayout={({ nativeEvent }) => {
          hold(page.value);
          setBox(nativeEvent.layout);
        }}
      >
        {width > 0 &&
          near.map((index) => (
            <Page
              key={index}
              index={index}
              width={width}
              height={fitted(index).height}
              firstPan={topPan(index)}
              isShown={index === shown}
              motion={{ position, held, zoom, x, y }}
            >
              {renderPage(index, (known) => setAspects((others) => ({ ...others, [index]: known })))}
            </Page>
          ))}
      </View>
    </GestureDetector>
  );
}

interface PageProps {
  index: number;
  width: number;
  /** Of the picture, which may be higher than the screen. */
  height: number;
  /** The vertical pan that shows the picture's top; 0 where it fits the screen. */
  firstPan: number;
  isShown: boolean;
  motion: Motion;
  children: ReactNode;
}

function Page({
  index,
  width,
  height,
  firstPan,
  isShown,
  motion: { position, held, zoom, x, y },
  children,
}: PageProps) {
  const place = useAnimatedStyle(() => ({
    transform: [{ translateX: (index - position.value) * (width + GAP) }],
  }));
  const enlarged = useAnimatedStyle(() => {
    const isHeld = held.value === index;
    return {
      transform: [
        { translateX: isHeld ? x.value : 0 },
        { translateY: isHeld ? y.value : index < held.value ? -firstPan : firstPan },
        { scale: isHeld ? zoom.value : 1 },
      ],
    };
  });
  return (
    <Animated.View aria-hidden={!isShown} style={[styles.page, place]}>
      <Animated.View style={[styles.picture, { height: firstPan > 0 ? height : "100%" }, enlarged]}>
        {children}
      </Animated.View>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  pager: { ...StyleSheet.absoluteFill, overflow: "hidden" },
  page: { ...StyleSheet.absoluteFill, overflow: "hidden", pointerEvents: "none", justifyContent: "center" },
  picture: { flexShrink: 0 },
});
