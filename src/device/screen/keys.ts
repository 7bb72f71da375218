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

/** For a link without an address, which a browser presses by no key. */
export const linkKeys: object = {
  onKeyDown(event: KeyboardEvent<HTMLElement>) {
    if (event.key !== "Enter" || event.repeat) return;
    event.preventDefault();
    event.currentTarget.click();
  },
};
