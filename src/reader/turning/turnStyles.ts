// The two turns that the app draws, in numbers: how long they take, and when a page that was let go is turned.

export type Curve = "cubicOut" | "quadOut" | "quadInOut";

export interface Glide {
  /** 1 is turned, 0 is back where it was. */
  to: 0 | 1;
  duration: number;
  curve: Curve;
}

/** How far and how fast the finger went towards the side that the page leaves by, and the page's width. */
export interface Release {
  distance: number;
  velocity: number;
  width: number;
}

export interface TurnStyle {
  /** A turn that was asked for by a tap or a key. */
  timed: Glide;
  settle: (release: Release) => Glide;
  /** What taps and keys ask for during a turn is done after it. Otherwise it is dropped. Swipes always count. */
  keepsRequests: boolean;
}

export const clamp = (value: number, least: number, most: number) => {
  "worklet";
  return Math.max(least, Math.min(value, most));
};

export const turnStyles: Record<"overlay" | "mimical", TurnStyle> = {
  overlay: {
    timed: { to: 1, duration: 350, curve: "cubicOut" },
    settle: ({ distance, velocity, width }) =>
      distance > 0.35 * width || velocity > 700
        ? { to: 1, duration: 220, curve: "cubicOut" }
        : { to: 0, duration: 180, curve: "quadOut" },
    keepsRequests: false,
  },
  mimical: {
    timed: { to: 1, duration: 500, curve: "quadInOut" },
    settle({ distance, velocity, width }) {
      // Where the page would be a quarter of a second later.
      const to = distance + velocity / 4 >= width / 2 ? 1 : 0;
      const degrees = 180 * Math.abs(to - clamp(distance / width, 0, 1));
      return { to, duration: clamp(8 * degrees - Math.abs(velocity) / 10, 350, 1_000), curve: "quadInOut" };
    },
    keepsRequests: true,
  },
};
