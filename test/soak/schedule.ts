// One schedule of the soak test: three devices edit, sync, fail and are killed at random, as the seed decides. Then all
// sync without failures, and must have what their users did.

import type { DriveType } from "@/kit/drives/driveKinds";
import { driveServers } from "../servers/driveServers";
import {
  type Faults,
  memoryDrive,
  memoryServer,
  randomFaults,
  realDrive,
  type SimulatedDrive,
} from "./clouds";
import { Device } from "./device";
import { type Backup, type Findings, Histories } from "./histories";
import { pathsOf, things } from "./things";
import { World } from "./world";

const ACTS = 45;
const CLEAN_ROUNDS = 3;
const MOST_DEVICES = 4;
const HOUR = 3_600_000;

export interface Verdict extends Findings {
  hadOverlap: boolean;
  runs: number;
  failedRuns: number;
  kills: number;
}

/** Without a type the drive is simulated in memory, and every third schedule uses the account server for records. */
export async function runSchedule(seed: number, type?: DriveType): Promise<Verdict> {
  const world = new World(seed);
  const faults: Faults = { fault: randomFaults(world, world.pick([0.03, 0.1, 0.25]) ?? 0) };
  const server = type && (await driveServers[type]?.start());
  if (type && !server) throw new Error(`${type} has no server`);
  const isCareless = world.chance(0.5);
  const drive: SimulatedDrive =
    type && server
      ? await realDrive(world, faults, type, server)
      : memoryDrive(world, faults, world.chance(0.5) ? "webdav" : "s3compatible", isCareless);
  const serverOf = !type && seed % 3 === 0 ? memoryServer(world, faults) : undefined;
  const mayOverlap = seed % 2 === 0;
  const devices = ["a", "b", "c"].map((name) => new Device(name, world, drive.connect));
  const areClocksRight = world.chance(0.7);
  const histories = new Histories(world, areClocksRight, mayOverlap);
  const backups: Backup[] = [];
  const running = new Set<Device>();
  /** Devices whose last sync succeeded, and that were not edited since it began. */
  const synced = new Set<Device>();
  const edited = new Set<Device>();
  // If nothing can damage or overwrite what a sync has uploaded, the cloud alone must be enough.
  const mayReplace = !mayOverlap && !isCareless && !type;
  const verdict: Verdict = {
    losses: [],
    hadOverlap: false,
    things: 0,
    runs: 0,
    failedRuns: 0,
    kills: 0,
  };
  const sync = (device: Device) =>
    device.app.syncLibrary({ drive: device.drive, server: serverOf?.(device) });

  function startRun(device: Device): void {
    if (running.has(device) || (running.size > 0 && !mayOverlap)) return;
    verdict.hadOverlap ||= running.size > 0;
    verdict.runs += 1;
    running.add(device);
    edited.delete(device);
    sync(device)
      .then(() => {
        if (edited.has(device)) return;
        synced.add(device);
        histories.noteSent(device);
      })
      .catch(() => verdict.failedRuns++)
      .finally(() => running.delete(device));
  }

  async function setUp(device: Device): Promise<void> {
    if (!areClocksRight) device.clockError = world.pick([-HOUR, 0, HOUR]) ?? 0;
    await device.boot();
    device.app.ConfigService.setItem("defaultSyncOption", device.drive.type);
    device.app.ConfigService.setReaderConfig("autoOffline", "yes");
    if (world.chance(0.15)) device.app.ConfigService.setReaderConfig("isKeepLocal", "yes");
  }

  /** The device is lost with all its data, and a new one takes its place. Or the user has cleared its data. */
  async function replace(old: Device): Promise<void> {
    if (world.chance(0.4)) {
      await world.until(old.app.withLibraryLock(old.app.clearAllData));
      return setUp(old);
    }
    old.kill();
    running.delete(old);
    const device = new Device(`${old.name}+`, world, drive.connect);
    devices[devices.indexOf(old)] = device;
    await setUp(device);
  }

  async function edit(device: Device): Promise<void> {
    edited.add(device);
    synced.delete(device);
    await histories.edit(device);
  }

  /** Adds a new device. Some edit a list before their first sync. */
  async function join(): Promise<void> {
    const device = new Device("new", world, drive.connect);
    devices.push(device);
    await setUp(device);
    for (let edits = world.random() * 4; edits > 1; edits--) await edit(device);
  }

  /** Things that people do rarely, and that concern the whole library. */
  async function putInOrder(device: Device): Promise<void> {
    if (running.has(device)) return;
    const backup = world.pick(backups);
    const act = world.random() * 6;
    if (act < 1) return void backups.push(await histories.backUp(device));
    edited.add(device);
    synced.delete(device);
    if (act < 2 && backup) await histories.restore(device, backup);
    else if (act < 3) await histories.reset(device);
    else if (act < 4) await histories.deleteShelf(device);
    else if (act < 5 && devices.length < MOST_DEVICES) await join();
    else device.bindAnew();
  }

  try {
    for (const device of devices) await setUp(device);
    for (let act = 0; act < ACTS; act++) {
      const device = world.pick(devices);
      if (!device) break;
      if (mayReplace && synced.has(device) && world.chance(0.4)) await replace(device);
      else if (world.chance(0.1)) await putInOrder(device);
      else if (world.chance(0.5)) await edit(device);
      else if (world.chance(0.85)) startRun(device);
      else {
        verdict.kills += 1;
        running.delete(device);
        await device.boot();
      }
      // Lets between one and 70 steps happen, usually few.
      let steps = 1 + world.random() ** 2 * 70;
      while (steps-- > 0 && (await world.step()));
      await world.settle();
    }
    await world.finish(Promise.resolve());
    faults.fault = () => undefined;
    for (let round = 0; round < CLEAN_ROUNDS; round++) {
      for (const device of devices) await world.finish(sync(device));
    }
    // With this drive, books and covers are downloaded only when a book is opened.
    if (type === "adrive") for (const device of devices) await world.finish(fetchLacking(device));
    // Restart, so that only stored data counts.
    for (const device of devices) await device.boot();
    return { ...verdict, ...(await histories.judge(devices)) };
  } finally {
    for (const device of devices) device.kill();
    await drive.stop?.();
  }
}

async function fetchLacking(device: Device): Promise<void> {
  for (const key of (await things.book.read(device)).keys()) {
    for (const [folder, path] of Object.entries(pathsOf(key))) {
      const name = path.slice(path.lastIndexOf("/") + 1);
      if (!device.disk.has(path)) await device.drive.downloadFile(name, name, folder);
    }
  }
}
