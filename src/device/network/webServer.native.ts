// The one web server that the system runs for the app: the local server, and while it is asked for also the one that
// other devices reach.

import StaticServer, { STATES } from "@dr.pogodin/react-native-static-server";
import { randomUUID } from "expo-crypto";
import { cacheDirectory, documentDirectory, ownAddress, plainPath } from "../storage/addresses.native";
import { getDavConfig, type NetworkSide } from "./davConfig";

interface Service {
  /** Address of the folder that it serves. */
  root: string;
  /** 0 at the first start; later ones keep the port, because pages are open at the address. */
  port: number;
  network?: NetworkSide & { onEnd: () => void };
}

/** Files below these can be lent where they lie. */
export const lentFolders = { book: `${documentDirectory}book`, cache: cacheDirectory.slice(0, -1) };

const secret = randomUUID();
let server: StaticServer | null = null;
let service: Service | null = null;
let line: Promise<unknown> = Promise.resolve();

export const pathOf = (address: string): string => plainPath(ownAddress(address)).replace(/\/$/, "");

const addressOf = ({ origin }: StaticServer) => `${origin}/${secret}`;
export const serverAddress = (): string | null => server && addressOf(server);

/** Starts the server anew as `change` says; null stops it. Changes come one after another. */
export function serve(change: (now: Service | null) => Service | null): Promise<string> {
  const done = line.then(async () => {
    const before = service;
    const wanted = change(before);
    if (wanted && wanted === before && server) return addressOf(server);
    await server?.stop();
    server = null;
    service = wanted;
    if (!wanted) return "";
    try {
      server = await start(wanted);
    } catch (error) {
      service = before && { ...before, network: undefined };
      if (service) server = await start(service);
      throw error;
    }
    service = { ...wanted, port: server.port };
    return addressOf(server);
  });
  line = done.catch(() => {});
  return done;
}

async function start({ root, port, network }: Service): Promise<StaticServer> {
  const lent = Object.fromEntries(
    Object.entries(lentFolders).map(([name, folder]) => [name, pathOf(folder)]),
  );
  const folders = { secret, root: pathOf(root), lent };
  const started = new StaticServer({
    fileDir: folders.root,
    port,
    extraConfig: getDavConfig(folders, network),
    // Else the system's log takes the place of the network side's own.
    errorLog: !!network,
    stopInBackground: true,
  });
  try {
    await started.start();
  } catch (error) {
    // It would try again whenever the app comes to the front.
    await started.stop();
    throw error;
  }
  started.addStateListener((state, _details, error) => {
    if (state !== STATES.CRASHED) return;
    console.error("Server error:", error);
    network?.onEnd();
  });
  return started;
}
