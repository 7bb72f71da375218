import { useEffect, useState } from "react";

/** Debounces a value: follows it once it has not changed for `time` milliseconds. */
export function useDebounced<Value extends string | number | boolean>(value: Value, time: number): Value {
  const [held, setHeld] = useState(value);
  useEffect(() => {
    const timer = setTimeout(() => setHeld(value), time);
    return () => clearTimeout(timer);
  }, [value, time]);
  return held;
}
