// Starts real servers from Debian packages: finds a free port, waits until the server listens, and stops it.

import { spawn } from "node:child_process";
import { once } from "node:events";
import { connect, createServer } from "node:net";
import { setTimeout as pause } from "node:timers/promises";
import { listen } from "./frame";

export interface RealServer {
  port: number;
  stop(): Promise<void>;
}

/** `prepare` writes the configuration for a port and returns the command, which must keep running in the foreground. */
export async function startRealServer(prepare: (port: number) => string[]): Promise<RealServer> {
  let output = "";
  // Repeated, because another process may take the free port before the server does.
  for (let tries = 0; tries < 3; tries++) {
    const port = await freePort();
    const [program = "", ...rest] = prepare(port);
    // In its own process group, because some servers kill their whole group when they stop.
    const child = spawn(program, rest, { stdio: ["ignore", "ignore", "pipe"], detached: true });
    child.stderr.on("data", (text) => {
      output += text;
    });
    const kill = () => child.kill();
    process.once("exit", kill);
    const ended = once(child, "exit").finally(() => process.off("exit", kill));
    while (child.exitCode === null && child.signalCode === null) {
      if (await isListening(port)) return { port, stop: async () => void (await (kill() && ended)) };
      await Promise.race([ended, pause(25)]);
    }
  }
  throw new Error(`The server did not start: ${output}`);
}

export async function freePort(): Promise<number> {
  const server = createServer();
  const port = await listen(server);
  await new Promise((resolve) => server.close(resolve));
  return port;
}

function isListening(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(port, "127.0.0.1", () => resolve(Boolean(socket.destroy())));
    socket.on("error", () => resolve(false));
  });
}
