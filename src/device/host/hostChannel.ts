// Sends every change of the app's data to the host, at once and in order, and knows which ones are on the disk.
// After a failed write everything that is not confirmed goes again, in the same order.

import { tellOpenedFiles } from "../exchange/openedFiles";
import { libraryAccess, setLibraryAccess, tellStorageTrouble } from "../storage/libraryAccess";
import { tellClosing } from "../system/closing";
import { host, noAnswer } from "./host";
import type { HostMessage, PageMessage, StoreChange } from "./hostProtocol";
import { shutPage } from "./shutPage";

const RETRY_TIME = 1_000;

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
  connect();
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
  if (libraryAccess() === "lost") {
    waiting.fail?.(noAnswer());
    return;
  }
  lastNumber += 1;
  unconfirmed.set(lastNumber, waiting);
  if (!isRetrying) post({ number: lastNumber, change: waiting.change });
}

function post(message: PageMessage): void {
  if (socket?.readyState === WebSocket.OPEN) socket.send(JSON.stringify(message));
}

function connect(): void {
  const { address, key, boot } = host();
  socket = new WebSocket(`${address.replace("http", "ws")}/channel?page=${boot.pageId}&key=${key}`);
  socket.onopen = sendAgain;
  socket.onmessage = (event) => receive(JSON.parse(String(event.data)));
  // Browsers keep this connection when the network changes or the computer sleeps: only the host's end closes it.
  socket.onclose = () => {
    if (libraryAccess() === "taken") return;
    setLibraryAccess("lost");
    shutPage();
    for (const { fail } of unconfirmed.values()) fail?.(noAnswer());
    unconfirmed.clear();
  };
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
