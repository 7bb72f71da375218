// One device host on one data folder: everything that the app's page needs from this computer.

import { accessSync, chmodSync, constants, mkdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { AppServer } from "./appServer";
import { DataStore } from "./dataStore";
import { entranceOf, removeDoor } from "./entrance";
import { failureOf, HostFiles, removeTemporaries } from "./files";
import { LocalServer } from "./localServer";
import { PageChannel } from "./pageChannel";
import { Paths } from "./paths";
import { RemoteServers } from "./remote/remoteServers";
import { replaceFile } from "./replaceFile";
import { SecureStore } from "./secureStore";
import { makeServices, systemFacts } from "./services";
import { whenFreeSync } from "./whenFree";

export interface HostOptions {
  dataFolder: string;
  /** The built app. */
  page: string | URL;
  /** The files that the app ships with. */
  assetFolder: string;
  /** 0: a new one. */
  port: number;
  /** Gives the address of the account server. Called once the data folder is this host's. */
  accountServer?: () => Promise<string | undefined>;
  /** Called when another user of the computer gets what browsers send to the app. */
  onTaken?: () => void;
}

export interface Host {
  origin: string;
  secret: string;
  /** The address that lets a browser in. */
  entrance: string;
  /** Hands files of this computer to the app, now or when its window opens. */
  open: (files: string[]) => void;
  stop: () => Promise<void>;
}

export async function startHost(options: HostOptions): Promise<Host> {
  mkdirSync(options.dataFolder, { recursive: true, mode: 0o700 });
  // SQLite would only say that something went wrong.
  accessSync(options.dataFolder, constants.W_OK);
  const store = DataStore.open(options.dataFolder);
  // That of a host which was killed: its port may be another user's by now.
  const runningFile = join(options.dataFolder, "running.json");
  whenFreeSync(() => rmSync(runningFile, { force: true }));
  const paths = new Paths(options.dataFolder, options.assetFolder);
  // The folder itself may be one that others can look into.
  for (const name of ["documents", "cache"]) chmodSync(join(options.dataFolder, name), 0o700);
  const accountServer = await options.accountServer?.();
  const channel = new PageChannel(store);
  const localServer = new LocalServer();
  const secure = new SecureStore(join(options.dataFolder, "secure"));
  const remote = new RemoteServers(paths, secure);
  const open = (files: string[]) => channel.handOverFiles(files.map((file) => paths.addOpenedFile(file)));
  const server: AppServer = new AppServer({
    page: options.page,
    paths,
    channel,
    services: makeServices({
      files: new HostFiles(paths),
      paths,
      store,
      secure,
      remote,
      localServer,
      appOrigin: () => server.origin,
    }),
    boot: async (isTakingOver) => {
      removeDoor(server.origin);
      const entered = await channel.enter(isTakingOver);
      // A window that has to wait says so in the user's language and colours.
      return { ...entered, ...store.readFirst(), system: systemFacts(), accountServer };
    },
    open,
    onTaken: options.onTaken,
  });
  try {
    await server.start(options.port);
  } catch (error) {
    store.close();
    throw error;
  }
  void removeTemporaries(options.dataFolder);
  const { origin, secret } = server;
  const access = JSON.stringify({ origin, key: secret });
  try {
    replaceFile(runningFile, access);
  } catch (error) {
    // Only a second start needs it, and on a full disk people want to see what they can remove.
    console.error("A second start will not find this one:", failureOf(error).message);
  }
  return {
    origin,
    secret,
    entrance: entranceOf(origin, secret),
    open,
    stop: async () => {
      remote.closeAll();
      await localServer.stop();
      removeDoor(origin);
      await server.stop();
      rmSync(runningFile, { force: true });
      store.close();
    },
  };
}
