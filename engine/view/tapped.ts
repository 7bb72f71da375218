// What a click in a content frame hit. Its elements belong to another window, whose classes are not ours.

export function tapped<E extends Element = HTMLElement>(event: Event, selector: string): E | null {
  const { target } = event;
  return isElement(target) ? target.closest<E>(selector) : null;
}

function isElement(target: EventTarget | null): target is Element {
  return target !== null && "closest" in target;
}
