// A phone stops the timers of an app that is out of sight. What plays goes on to tell of itself, and keeps the clock.

const ticks = new Set<() => void>();

/** To be called whenever a sound or a voice tells something. */
export function beat(): void {
  for (const tick of ticks) tick();
}

/** Ticks about every second while something plays, also out of sight. Returns the way to stop it. */
export function everySecond(tick: () => void): () => void {
  const own = () => tick();
  ticks.add(own);
  const timer = setInterval(own, 1_000);
  return () => {
    clearInterval(timer);
    ticks.delete(own);
  };
}
