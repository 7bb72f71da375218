// Pulling a list down at its top asks for fresh content. A scroll view puts itself into this control. The pull is one of
// a finger; with a mouse or keys people use the screen's own button.

import { type CSSProperties, type ReactNode, type TouchEvent, useRef, useState } from "react";
import { ActivityIndicator, type RefreshControlProps } from "react-native";

interface PullProps extends RefreshControlProps {
  children?: ReactNode;
}

/** So far it has to be pulled, and so much room the sign takes. */
const PULL = 60;

export function RefreshControl({ refreshing, onRefresh, title, tintColor, children }: PullProps) {
  const frame = useRef<HTMLDivElement>(null);
  const start = useRef<number | null>(null);
  const [pulled, setPulled] = useState(0);

  const begin = (event: TouchEvent) => {
    const isAtTop = (frame.current?.lastElementChild?.scrollTop ?? 0) <= 0;
    start.current = isAtTop && event.touches.length === 1 ? (event.touches[0]?.clientY ?? null) : null;
  };
  const move = (event: TouchEvent) => {
    if (start.current === null) return;
    // It follows the finger more and more slowly.
    const way = (event.touches[0]?.clientY ?? 0) - start.current;
    setPulled(way > 0 ? Math.min(way / 2, PULL * 1.5) : 0);
  };
  const end = () => {
    if (pulled >= PULL && !refreshing) onRefresh?.();
    start.current = null;
    setPulled(0);
  };

  const room = pulled || (refreshing ? PULL : 0);
  return (
    <div
      ref={frame}
      onTouchStart={begin}
      onTouchMove={move}
      onTouchEnd={end}
      onTouchCancel={end}
      style={{ ...column, overscrollBehavior: "contain" }}
    >
      {room > 0 && (
        <div role="status" aria-label={title} style={{ ...sign, height: room }}>
          <ActivityIndicator
            aria-hidden
            animating={refreshing || pulled >= PULL}
            color={tintColor}
            hidesWhenStopped={false}
          />
        </div>
      )}
      {children}
    </div>
  );
}

const column: CSSProperties = { display: "flex", flexDirection: "column", flex: 1, minHeight: 0 };
const sign: CSSProperties = {
  display: "flex",
  flexShrink: 0,
  alignItems: "center",
  justifyContent: "center",
};
