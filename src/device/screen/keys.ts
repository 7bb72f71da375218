// Keys that a control takes while it has the focus, as properties for its view: `<View {...keys({ ArrowUp: raise })}>`.

import type { KeyboardEvent } from "react";

export function keys(actions: Readonly<Record<string, () => void>>): object {
  return {
    onKeyDown(event: KeyboardEvent) {
      const action = Object.hasOwn(actions, event.key) ? actions[event.key] : undefined;
      if (!action || event.ctrlKey || event.altKey || event.metaKey) return;
      event.preventDefault();
      event.stopPropagation();
      action();
    },
  };
}

const pressedBy = (key: string): object => ({
  onKeyDown(event: KeyboardEvent<HTMLElement>) {
    if (event.key !== key || event.repeat || event.target !== event.currentTarget) return;
    event.preventDefault();
    event.currentTarget.click();
  },
});

/** For a link without an address, which a browser presses by no key. */
export const linkKeys = pressedBy("Enter");

/** For what is ticked or switched, which otherwise reacts to Enter alone. */
export const tickKeys = pressedBy(" ");
