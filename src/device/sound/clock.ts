/** Ticks about every second while something plays, also out of sight. Returns the way to stop it. */
export function everySecond(tick: () => void): () => void {
  const timer = setInterval(tick, 1_000);
  return () => clearInterval(timer);
}
