// Sends every change of the app's data to the host, at once and in order, and knows which ones are on the disk.
// After a lost connection or a failed write everything that is not confirmed goes again, in the same order.

import { tellOpenedFiles } from "../exchange/openedFiles";
import { libraryAccess, setLibraryAccess, tellStorageTrouble } from "../storage/libraryAccess";
import { tellClosing } from "../system/closing";
import { type HostAccess, host } from "./host";
import type { HostMessage, PageMessage, StoreChange } from "./hostProtocol";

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
  connect(host());
  globalThis.addEventListener?.("pagehide", () => {
    tellClosing();
    // A closing page may not get its last messages through the socket.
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
    setLibraryAccess("lost");
    setTimeout(() => connectAgain(access), RETRY_TIME);
  };
}

/** A host that was started anew does not know this page, which then has to start anew too. */
async function connectAgain(access: HostAccess): Promise<void> {
  const key = await presentKey(access).catch(() => access.key);
  if (key === access.key) return connect(access);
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

/** Every start has a secret of its own. The host tells it to all who ask, sealed with a ticket that only its pages have. */
async function presentKey({ address, boot }: HostAccess): Promise<string> {
  const reply = await fetch(`${address}/sealed-key`, { cache: "no-store" });
  const sealed = new Uint8Array(await reply.arrayBuffer());
  const digest = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(boot.ticket));
  const ticket = await crypto.subtle.importKey("raw", digest, "AES-GCM", false, ["decrypt"]);
  const key = await crypto.subtle.decrypt(
    { name: "AES-GCM", iv: sealed.slice(0, 12) },
    ticket,
    sealed.slice(12),
  );
  return new TextDecoder().decode(key);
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
