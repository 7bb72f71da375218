import { useEffect, useState } from "react";

/** A value that changes only when its new state has held for some time. */
export function useHeld<Value extends string | number | boolean>(value: Value, time: number): Value {
  const [held, setHeld] = useState(value);
  useEffect(() => {
    const timer = setTimeout(() => setHeld(value), time);
    return () => clearTimeout(timer);
  }, [value, time]);
  return held;
}
