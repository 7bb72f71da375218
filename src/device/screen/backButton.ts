// The device's way back: a phone's Back button, here the browser's, and Escape. While something listens, its newest
// listener gets the press and the screen stays.
//
// The browser only tells about Back when it has somewhere to go, so each listener stands on an entry of its own in the
// history: a copy of the screen's entry, marked with the number of listeners it stands for. The router must not notice
// these entries, so what it does with the history goes through here.

const listeners: (() => void)[] = [];
/** For Escape alone, where Back does by itself what they do. */
const escapes: (() => void)[] = [];
/** Steps on their way that only take off the entries of listeners that are gone. */
let journey: { steps: number; arrive: () => void } | null = null;
/** Steps of the router are on their way. */
let isRouterMoving = false;
let isStarted = false;

/**
 * To be called before the router starts, which must not hear of steps that are not its own: the window calls its
 * listeners in the order in which they came, capturing or not. An open book must not hear an Escape first, either: the
 * page passes its keys to the window.
 */
export function hearHistory(): void {
  window.addEventListener("popstate", (event) => isStarted && hearStep(event));
  // In the capture phase, because text fields stop the propagation of their keys.
  window.addEventListener("keydown", hearKey, { capture: true });
}

/** Returns the way to stop listening. */
export function listenToBackButton(press: () => void): () => void {
  if (!isStarted) start();
  // A listener of its own for each call, also when the same function comes twice.
  const listener = () => press();
  listeners.push(listener);
  settle();
  return () => {
    const at = listeners.indexOf(listener);
    if (at < 0) return;
    listeners.splice(at, 1);
    // What closed may be followed by a screen at once, which then takes over the entry.
    setTimeout(settle);
  };
}

/** Hears Escape while nothing listens to Back. Returns the way to stop listening. */
export function listenToEscape(press: () => void): () => void {
  if (!isStarted) start();
  const listener = () => press();
  escapes.push(listener);
  return () => void escapes.splice(escapes.indexOf(listener), 1);
}

function start(): void {
  isStarted = true;
  const { pushState, replaceState, go } = browserHistory;
  history.pushState = (state, unused, url) => {
    if (surplus() <= 0) return pushState(state, unused, url);
    // The journey ends before the new screen, which is then one journey ahead.
    const steps = journey?.steps;
    if (journey && steps) journey.arrive = () => travel(-steps, () => {});
    replaceState(state, unused, url);
  };
  history.replaceState = (state, unused, url) => replaceState({ ...state, backLevel: level() }, unused, url);
  history.go = (steps = 0) => {
    const move = () => {
      isRouterMoving = true;
      go(steps - Math.max(0, surplus()));
    };
    if (!journey) return move();
    const { arrive } = journey;
    journey.arrive = () => {
      arrive();
      move();
    };
  };
}

const browserHistory = {
  pushState: (...entry: Parameters<History["pushState"]>) =>
    History.prototype.pushState.apply(history, entry),
  replaceState: (...entry: Parameters<History["replaceState"]>) =>
    History.prototype.replaceState.apply(history, entry),
  go: (steps: number) => History.prototype.go.call(history, steps),
};

function level(): number {
  return Number(history.state?.backLevel) || 0;
}

/** How many entries the history has for listeners that are gone. */
function surplus(): number {
  return level() - listeners.length;
}

function hearKey(event: KeyboardEvent): void {
  const press = listeners.at(-1) ?? escapes.at(-1);
  if (!press || event.key !== "Escape" || event.isComposing) return;
  event.preventDefault();
  press();
}

function hearStep(event: PopStateEvent): void {
  if (journey) {
    event.stopImmediatePropagation();
    const { arrive } = journey;
    journey = null;
    arrive();
  } else if (isRouterMoving) {
    isRouterMoving = false;
    setTimeout(settle);
  } else if (surplus() < 0) {
    event.stopImmediatePropagation();
    listeners.at(-1)?.();
    setTimeout(settle);
  } else if (surplus() > 0) {
    // Nobody stands here any more: the user means the entry behind it.
    event.stopImmediatePropagation();
    browserHistory.go(-1);
  }
}

/** Brings the history's place in line with the listeners. */
function settle(): void {
  if (journey || isRouterMoving) return;
  const { href } = location;
  if (surplus() > 0) {
    travel(-surplus(), () => {
      // The screen may have changed its address meanwhile.
      if (location.href !== href) browserHistory.replaceState(history.state, "", href);
    });
  }
  while (surplus() < 0) browserHistory.pushState({ ...history.state, backLevel: level() + 1 }, "");
}

function travel(steps: number, arrive: () => void): void {
  journey = { steps, arrive };
  browserHistory.go(steps);
}
