// Timing and thresholds of the two page turns that the app animates itself.

export type Curve = "cubicOut" | "quadOut" | "quadInOut";

export interface Glide {
  /** 1 completes the turn, 0 cancels it. */
  to: 0 | 1;
  duration: number;
  curve: Curve;
}

/** The finger's distance and velocity in the direction of the turn when it is lifted, and the page's width. */
export interface Release {
  distance: number;
  velocity: number;
  width: number;
}

export interface TurnStyle {
  /** The animation after a tap or a key press. */
  timed: Glide;
  settle: (release: Release) => Glide;
  /** Whether taps and key presses during a turn are queued or dropped. Swipes are always queued. */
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
      // Extrapolates the movement by a quarter of a second.
      const to = distance + velocity / 4 >= width / 2 ? 1 : 0;
      const degrees = 180 * Math.abs(to - clamp(distance / width, 0, 1));
      return { to, duration: clamp(8 * degrees - Math.abs(velocity) / 10, 350, 1_000), curve: "quadInOut" };
    },
    keepsRequests: true,
  },
};
