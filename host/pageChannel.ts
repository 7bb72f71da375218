// The connection of the one window that owns the library. It carries the changes of the app's data in order, and
// whoever holds it is the only one that may write. A second window is told so, and may take over.

import { randomBytes } from "node:crypto";
import type { WebSocket } from "ws";
import type { HostMessage, PageMessage } from "../src/device/host/hostProtocol";
import type { DataStore } from "./dataStore";
import { failureOf } from "./files";

/** Milliseconds in which a closing window disconnects. One that stays connected is only busy, and keeps the library. */
const ANSWER_TIME = 2_000;

export class PageChannel {
  private owner = "";
  private socket: WebSocket | null = null;
  private nextNumber = 1;
  private hear: (isThere: boolean) => void = () => {};
  private waitingFiles: string[] = [];

  constructor(private readonly store: DataStore) {}

  /** A page starts: does it get the library? */
  async enter(isTakingOver: boolean): Promise<{ pageId: string; owned: boolean }> {
    const pageId = randomBytes(8).toString("hex");
    if (!isTakingOver && (await this.isSomebodyThere())) return { pageId, owned: false };
    this.send({ taken: true });
    this.socket?.close();
    this.socket = null;
    this.owner = pageId;
    this.nextNumber = 1;
    return { pageId, owned: true };
  }

  owns(pageId: string | undefined): boolean {
    return pageId !== undefined && pageId === this.owner;
  }

  connect(pageId: string, socket: WebSocket): void {
    if (!this.owns(pageId)) {
      socket.send(JSON.stringify({ taken: true } satisfies HostMessage));
      socket.close();
      return;
    }
    this.socket = socket;
    socket.on("message", (data) => {
      if (this.owns(pageId)) this.receive(JSON.parse(String(data)));
    });
    socket.on("close", () => {
      if (this.socket !== socket) return;
      this.socket = null;
      this.hear(false);
    });
    this.handOverFiles([]);
  }

  /** Files that the user opened with the app; they wait until a window can take them. */
  handOverFiles(addresses: string[]): void {
    this.waitingFiles.push(...addresses);
    if (!this.socket || this.waitingFiles.length === 0) return;
    this.send({ opened: this.waitingFiles });
    this.waitingFiles = [];
  }

  get isOpen(): boolean {
    return this.socket !== null;
  }

  private isSomebodyThere(): Promise<boolean> {
    if (!this.isOpen) return Promise.resolve(false);
    return new Promise((resolve) => {
      this.hear = resolve;
      setTimeout(() => resolve(this.isOpen), ANSWER_TIME);
      this.send({ ask: "here" });
    });
  }

  private receive(message: PageMessage): void {
    if ("here" in message) {
      this.hear(true);
      return;
    }
    const { number, change } = message;
    // Sent twice, or sent before an earlier change has come through.
    if (number < this.nextNumber) this.send({ saved: this.nextNumber - 1 });
    if (number !== this.nextNumber) return;
    try {
      const statement = this.store.apply(change);
      this.nextNumber += 1;
      this.send({ saved: number, statement });
    } catch (error) {
      this.send({ failed: number, message: failureOf(error).message });
    }
  }

  private send(message: HostMessage): void {
    this.socket?.send(JSON.stringify(message));
  }
}
