// Sends every change of the app's data to the host, at once and in order, and knows which ones are on the disk.
// After a lost connection or a failed write everything that is not confirmed goes again, in the same order.

import { type HostAccess, host } from "./host";
import type { HostMessage, PageMessage, StoreChange } from "./hostProtocol";

const RETRY_TIME = 1_000;

interface Waiting {
  change: StoreChange;
  done?: (statement: number | undefined) => void;
  fail?: (error: Error) => void;
}

/** "lost": the host does not answer; "taken": another window has the library. */
export type HostState = "connected" | "lost" | "taken";

let socket: WebSocket | null = null;
let lastNumber = 0;
let isRetrying = false;
let state: HostState = "connected";
const unconfirmed = new Map<number, Waiting>();
const stateListeners = new Set<(state: HostState) => void>();
const troubleListeners = new Set<(message: string) => void>();
const fileListeners = new Set<(addresses: string[]) => void>();
let waitingFiles: string[] = [];

export function startHostChannel(): void {
  if (!host().boot.owned) {
    setState("taken");
    return;
  }
  connect(host());
  // A closing page may not get its last messages through the socket.
  globalThis.addEventListener?.("pagehide", () => socket?.close());
}

/** Sends a change; nobody waits for it, and it is repeated until the host has it. */
export function sendChange(change: StoreChange): void {
  send({ change });
}

/** Sends a change and answers when it is on the disk; rejects, and gives it up, when it cannot be written. */
export function saveChange(change: StoreChange): Promise<number | undefined> {
  return new Promise((done, fail) => send({ change, done, fail }));
}

export function hostState(): HostState {
  return state;
}

export function onHostState(listener: (state: HostState) => void): () => void {
  stateListeners.add(listener);
  return () => stateListeners.delete(listener);
}

/** Hears why settings cannot be written at the moment. */
export function onStorageTrouble(listener: (message: string) => void): () => void {
  troubleListeners.add(listener);
  return () => troubleListeners.delete(listener);
}

/** Hears the files that the user opens with the app, also those that came before the first listener. */
export function onOpenedFiles(listener: (addresses: string[]) => void): () => void {
  fileListeners.add(listener);
  if (waitingFiles.length > 0) {
    const files = waitingFiles;
    waitingFiles = [];
    listener(files);
  }
  return () => fileListeners.delete(listener);
}

/** Starts the page again as the one that owns the library. */
export function takeOver(): void {
  sessionStorage.setItem("veldo-take-over", "yes");
  location.reload();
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
    setState("connected");
    sendAgain();
  };
  opening.onmessage = (event) => receive(JSON.parse(String(event.data)));
  opening.onclose = () => {
    if (socket !== opening || state === "taken") return;
    setState("lost");
    setTimeout(() => connectAgain(access), RETRY_TIME);
  };
}

/** A host that was started anew does not know this page, which then has to start anew too. */
async function connectAgain(access: HostAccess): Promise<void> {
  const page = await fetch(access.address, { cache: "no-store" })
    .then((reply) => reply.text())
    .catch(() => "");
  if (!page.includes("veldoHost") || page.includes(access.key)) return connect(access);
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
    setState("taken");
  } else if (fileListeners.size === 0) {
    waitingFiles.push(...message.opened);
  } else {
    for (const listener of fileListeners) listener(message.opened);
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
  for (const listener of troubleListeners) listener(reason);
  setTimeout(sendAgain, RETRY_TIME);
}

/** Where somebody waits for the answer, it is "no", and the change is not tried again. */
function giveUp(number: number, reason: string): void {
  const fail = unconfirmed.get(number)?.fail;
  if (!fail) return;
  unconfirmed.set(number, { change: { kind: "nothing" } });
  fail(new Error(reason));
}

function setState(next: HostState): void {
  if (next === state) return;
  state = next;
  for (const listener of stateListeners) listener(next);
}
