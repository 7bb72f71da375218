// Sends every change of the app's data to the host, at once and in order, and knows which ones are on the disk.
// After a lost connection or a failed write everything that is not confirmed goes again, in the same order.

import { tellOpenedFiles } from "../exchange/openedFiles";
import { libraryAccess, setLibraryAccess, tellStorageTrouble } from "../storage/libraryAccess";
import { tellClosing } from "../system/closing";
import { type HostAccess, host } from "./host";
import { askWhoIsThere, isPageShut, shutPage } from "./hostProof";
import type { HostMessage, PageMessage, StoreChange } from "./hostProtocol";

const RETRY_TIME = 1_000;
/** Between two looks for a lost host. */
const SEARCH_TIME = 250;
/** A host that has not answered for so long is gone. A computer that wakes up takes a moment. */
const PATIENCE = 1_500;

interface Waiting {
  change: StoreChange;
  done?: (statement: number | undefined) => void;
  fail?: (error: Error) => void;
}

let socket: WebSocket | null = null;
let lastNumber = 0;
let isRetrying = false;
const unconfirmed = new Map<number, Waiting>();

export function startHostChannel(): void {
  if (!host().boot.owned) {
    setLibraryAccess(host().key ? "taken" : "locked");
    return;
  }
  connect(host());
  globalThis.addEventListener?.("pagehide", () => {
    tellClosing();
    // The socket may not deliver the last messages of a closing page.
    socket?.close();
  });
}

/** Sends a change; nobody waits for it, and it is repeated until the host has it. */
export function sendChange(change: StoreChange): void {
  send({ change });
}

/** Sends a change and answers when it is on the disk; rejects, and gives it up, when it cannot be written. */
export function saveChange(change: StoreChange): Promise<number | undefined> {
  return new Promise((done, fail) => send({ change, done, fail }));
}

function send(waiting: Waiting): void {
  lastNumber += 1;
  unconfirmed.set(lastNumber, waiting);
  if (!isRetrying) post({ number: lastNumber, change: waiting.change });
}

function post(message: PageMessage): void {
  if (socket?.readyState === WebSocket.OPEN) socket.send(JSON.stringify(message));
}

function connect(access: HostAccess): void {
  const { address, key, boot } = access;
  const opening = new WebSocket(`${address.replace("http", "ws")}/channel?page=${boot.pageId}&key=${key}`);
  socket = opening;
  opening.onopen = () => {
    setLibraryAccess("connected");
    sendAgain();
  };
  opening.onmessage = (event) => receive(JSON.parse(String(event.data)));
  opening.onclose = () => {
    if (socket !== opening || libraryAccess() === "taken") return;
    const isNew = libraryAccess() !== "lost";
    setLibraryAccess("lost");
    setTimeout(() => connectAgain(access), isNew ? 0 : SEARCH_TIME);
  };
}

/** Nothing is sent before a host has proved itself. One that was started anew does not know this page, which then starts anew too. */
async function connectAgain(access: HostAccess, searches = 1): Promise<void> {
  const answer = await askWhoIsThere(access, AbortSignal.timeout(PATIENCE));
  if (answer.from !== "host") {
    // A browser that wakes up or changes its network may not reach the host for a moment.
    if (answer.from === "stranger" || searches * SEARCH_TIME >= PATIENCE) shutPage(access);
    setTimeout(() => connectAgain(access, searches + 1), SEARCH_TIME);
    return;
  }
  const { key } = answer;
  if (key === access.key && !isPageShut()) return connect(access);
  // Tests run without a page that could be loaded again.
  if (!globalThis.location) return;
  localStorage.setItem("veldo-key", key);
  // What the old host has not confirmed goes to the new one, before that tells the page what it holds.
  const changes = [...unconfirmed.values()].map(({ change }) => change);
  try {
    sessionStorage.setItem("veldo-unsaved", JSON.stringify(changes));
  } catch (error) {
    console.error(error, "the last changes were too large to be handed on");
  }
  location.reload();
}

function sendAgain(): void {
  isRetrying = false;
  for (const [number, { change }] of unconfirmed) post({ number, change });
}

function receive(message: HostMessage): void {
  if ("saved" in message) {
    for (const [number, waiting] of unconfirmed) {
      if (number > message.saved) break;
      unconfirmed.delete(number);
      waiting.done?.(message.statement);
    }
  } else if ("failed" in message) {
    retryLater(message.failed, message.message);
  } else if ("ask" in message) {
    post({ here: true });
  } else if ("taken" in message) {
    setLibraryAccess("taken");
  } else {
    tellOpenedFiles(message.opened);
  }
}

function retryLater(number: number, reason: string): void {
  const waiting = unconfirmed.get(number);
  if (!waiting || isRetrying) return;
  isRetrying = true;
  if (waiting.fail) {
    giveUp(number, reason);
    sendAgain();
    return;
  }
  // Nothing that comes after this change can be written before it.
  for (const later of unconfirmed.keys()) giveUp(later, reason);
  tellStorageTrouble(reason);
  setTimeout(sendAgain, RETRY_TIME);
}

/** Where somebody waits for the answer, it is "no", and the change is not tried again. */
function giveUp(number: number, reason: string): void {
  const fail = unconfirmed.get(number)?.fail;
  if (!fail) return;
  unconfirmed.set(number, { change: { kind: "nothing" } });
  fail(new Error(reason));
}
