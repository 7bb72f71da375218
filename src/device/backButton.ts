// The device's way back: a phone's Back button, here the browser's, and Escape. While something listens, its newest
// listener gets the press and the screen stays.
//
// The browser only tells about Back when it has somewhere to go, so each listener stands on an entry of its own in the
// history: a copy of the screen's entry, marked with the number of listeners it stands for.

const listeners: (() => void)[] = [];
/** Steps that the history is making for us, and not for the reader. */
let travel = 0;

/** Returns the way to stop listening. */
export function listenToBackButton(press: () => void): () => void {
  if (listeners.length === 0) startListening();
  // A listener of its own for each call, also when the same function comes twice.
  const listener = () => press();
  listeners.push(listener);
  settle();
  return () => {
    const at = listeners.indexOf(listener);
    if (at < 0) return;
    listeners.splice(at, 1);
    // What closed may be followed by another screen at once: its entry then takes the place that is left here.
    setTimeout(settle);
  };
}

let isStarted = false;
function startListening(): void {
  if (isStarted) return;
  isStarted = true;
  // Before the router, which must not hear of steps that are not its own.
  window.addEventListener("popstate", hearStep, { capture: true });
  window.addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || event.defaultPrevented || event.isComposing) return;
    if (listeners.length === 0) return;
    event.preventDefault();
    listeners.at(-1)?.();
  });
}

function levelOfEntry(): number {
  return Number(history.state?.backLevel) || 0;
}

function hearStep(event: PopStateEvent): void {
  if (travel !== 0) {
    event.stopImmediatePropagation();
    const steps = travel;
    travel = 0;
    // A screen that opened while we were on the way stands in front of where we meant to go.
    if (levelOfEntry() > listeners.length) history.go(-steps);
    return;
  }
  if (levelOfEntry() < listeners.length) {
    event.stopImmediatePropagation();
    listeners.at(-1)?.();
  }
  setTimeout(settle);
}

/** Brings the history's place in line with the listeners. */
function settle(): void {
  if (travel !== 0) return;
  const surplus = levelOfEntry() - listeners.length;
  if (surplus > 0) {
    travel = -surplus;
    history.go(travel);
  }
  for (let level = levelOfEntry() + 1; level <= listeners.length; level++) {
    history.pushState({ ...history.state, backLevel: level }, "");
  }
}
