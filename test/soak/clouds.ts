// Simulates the drive and the account server, with faults at a given rate.

import { cacheDirectory, files } from "@/device/storage/files";
import { type DriveClient, DriveError } from "@/kit/drives/driveClient";
import { DriveHttp } from "@/kit/drives/driveHttp";
import { type DriveType, driveKinds } from "@/kit/drives/driveKinds";
import type { SyncServer } from "@/services/sync/syncClouds";
import type { DriveServer } from "../servers/driveServer";
import type { Fault } from "../servers/frame";
import type { Device } from "./device";
import type { World } from "./world";

const faultKinds: readonly Fault[] = ["fail", "refuse", "hang", "lose", "cut"];

export interface Faults {
  /** Called for each operation with its name and path; returns the fault to simulate. */
  fault: (operation: string) => Fault | undefined;
}

export const randomFaults = (world: World, part: number) => () =>
  world.chance(part) ? world.pick(faultKinds) : undefined;

export interface SimulatedDrive {
  connect(device: Device): { type: string; client: DriveClient };
  /** Paths of all files that were ever stored incompletely. */
  damaged?: ReadonlySet<string>;
  stop?(): Promise<void>;
}

/** "hang" ends in a timeout without effect; with "lose" the operation takes effect, but its reply is lost. */
function attempt<Result>(fault: Fault | undefined, work: () => Result): Result {
  if (fault === "lose") work();
  if (fault) throw new DriveError(fault === "refuse" ? "refused" : "unreachable", fault);
  return work();
}

/**
 * An in-memory drive. A careless one keeps the first half of an interrupted upload, and reports an interrupted download
 * as complete.
 */
export function memoryDrive(world: World, faults: Faults, type: DriveType, isCareless: boolean) {
  const stored = new Map<string, Uint8Array>();
  const damaged = new Set<string>();
  const half = (bytes: Uint8Array) => bytes.subarray(0, bytes.length >> 1);
  const connect = ({ disk, life }: Device) => {
    const ask = <Result>(operation: string, work: () => Result, cut?: () => Result) =>
      world.later(life, () => {
        const fault = faults.fault(operation);
        return fault === "cut" && isCareless && cut ? cut() : attempt(fault, work);
      });
    const find = (place: Map<string, Uint8Array>, path: string) => {
      const bytes = place.get(path);
      if (!bytes) throw new DriveError("missing", path);
      return bytes;
    };
    const client: DriveClient = {
      listFileInfos: (folder) =>
        ask(`list ${folder}`, () =>
          [...stored]
            .filter(([path]) => path.startsWith(`${folder}/`))
            .map(([path, { length }]) => ({
              name: path.slice(folder.length + 1),
              size: length,
              type: "file",
              modified: "",
            })),
        ),
      uploadFile: (from, path) =>
        ask(
          `upload ${path}`,
          () => void stored.set(path, find(disk, from)),
          () => {
            damaged.add(path);
            attempt("lose", () => void stored.set(path, half(find(disk, from))));
          },
        ),
      downloadFile: (path, target) =>
        ask(
          `download ${path}`,
          () => void disk.set(target.path, find(stored, path)),
          () => void disk.set(target.path, half(find(stored, path))),
        ),
      deleteFile: (path) => ask(`delete ${path}`, () => void stored.delete(path)),
    };
    return { type, client };
  };
  return { connect, stored, damaged };
}

/**
 * Uses the real client of a drive with its test server. Files are copied between the simulated disks and the test's
 * device host.
 */
export async function realDrive(
  world: World,
  faults: Faults,
  type: DriveType,
  server: DriveServer,
): Promise<SimulatedDrive> {
  const Client = await driveKinds[type].load?.();
  if (!Client) throw new Error(`${type} has no client`);
  const record = type.endsWith("_exp") ? { ...server.record, isExp: true } : server.record;
  const make = (patience: number) =>
    new Client({ record, patience, pace: 0, http: new DriveHttp(patience, server.reroute) });
  const made: DriveClient[] = [];
  const passage = files.join(cacheDirectory, "passage");

  const connect = ({ disk, life }: Device) => {
    // A client with a short timeout, for requests that hang.
    const [patient, hasty] = [make(10), make(0.005)] as const;
    made.push(patient, hasty);
    const ask = <Result>(operation: string, work: (client: DriveClient) => Promise<Result>) =>
      world.later(life, async () => {
        const fault = faults.fault(operation);
        let goodOnes = world.pick([0, 0, 1, 2]) ?? 0;
        server.faults.fault = () => (goodOnes-- > 0 ? undefined : fault);
        if (fault === "hang") hasty.startRun?.();
        return work(fault === "hang" ? hasty : patient);
      });
    const client: DriveClient = {
      startRun: () => patient.startRun?.(),
      listFileInfos: (folder) => ask(`list ${folder}`, (real) => real.listFileInfos(folder)),
      deleteFile: (path) => ask(`delete ${path}`, (real) => real.deleteFile(path)),
      uploadFile: (from, path) =>
        ask(`upload ${path}`, async (real) => {
          const bytes = disk.get(from);
          if (!bytes) throw new DriveError("missing", from);
          await files.write(passage, bytes.slice());
          await real.uploadFile(passage, path);
        }),
      downloadFile: (path, target) =>
        ask(`download ${path}`, async (real) => {
          await files.remove(passage);
          await real.downloadFile(path, { ...target, path: passage });
          disk.set(target.path, await files.readBytes(passage));
        }),
    };
    return { type, client };
  };
  const stop = async () => {
    server.faults.fault = () => undefined;
    await Promise.allSettled(made.map((client) => client.closeClients?.()));
    await server.stop();
  };
  return { connect, stop };
}

export function memoryServer(world: World, faults: Faults): (device: Device) => SyncServer {
  const stored: Record<string, string> = {};
  return ({ life }) => ({
    getSyncData: (type) =>
      world.later(life, () => attempt(faults.fault(`get ${type}`), () => stored[type] ?? "")),
    updateSyncData: (texts) =>
      world.later(life, () => attempt(faults.fault("update"), () => void Object.assign(stored, texts))),
  });
}
