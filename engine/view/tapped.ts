// Finds the element under a click in a content frame. `instanceof` does not work there,
// since the frame has classes of its own.

export function tapped<E extends Element = HTMLElement>(event: Event, selector: string): E | null {
  const { target } = event;
  return isElement(target) ? target.closest<E>(selector) : null;
}

function isElement(target: EventTarget | null): target is Element {
  return target !== null && "closest" in target;
}
