// The simulated drives and account server, which fail as often as the schedule wants.

import { cacheDirectory, files } from "@/device/storage/files";
import { type DriveClient, DriveError } from "@/kit/drives/driveClient";
import { DriveHttp } from "@/kit/drives/driveHttp";
import { type DriveType, driveKinds } from "@/kit/drives/driveKinds";
import type { SyncServer } from "@/services/sync/syncClouds";
import type { DriveServer } from "../servers/driveServer";
import type { Fault } from "../servers/frame";
import type { Device } from "./device";
import type { World } from "./world";

/**
 * The kinds differ in what the caller sees and in whether the work was done; attempt and the
 * careless drive below decide this.
 */
const faultKinds: readonly Fault[] = ["fail", "refuse", "hang", "lose", "cut"];

export interface Faults {
  /** Called for each operation, with its name and path. Answers how it fails, if it does. */
  fault: (operation: string) => Fault | undefined;
}

/**
 * The returned function takes no operation name, so uploads, lists and deletions are treated
 * alike. One draw decides whether there is a fault, and a second one which kind.
 */
export const randomFaults = (world: World, part: number) => () =>
  world.chance(part) ? world.pick(faultKinds) : undefined;

export interface SimulatedDrive {
  connect(device: Device): { type: string; client: DriveClient };
  stop?(): Promise<void>;
}

/** "hang" ends in a timeout; with "lose" the operation is done, but the reply is lost. */
function attempt<Result>(fault: Fault | undefined, work: () => Result): Result {
  // The work comes before the throw, so the caller sees a failure although the state has changed.
  // If the work itself throws, for example because a file is missing, that error is the one that
  // arrives.
  if (fault === "lose") work();
  // Only "refuse" becomes "refused". The other kinds, also a "cut" that the drive does not handle
  // itself, end as "unreachable" with nothing done, except for "lose".
  if (fault) throw new DriveError(fault === "refuse" ? "refused" : "unreachable", fault);
  return work();
}

/** A careless drive keeps half of an interrupted upload, and reports an interrupted download as complete. */
export function memoryDrive(world: World, faults: Faults, type: DriveType, isCareless: boolean) {
  // One map serves every device that connects, which makes it the cloud they share. It is returned
  // so that tests can look into it and change it.
  const stored = new Map<string, Uint8Array>();
  // Rounds down, so 5 bytes give 2, and 1 byte gives none. The result is a view of the same
  // memory, not a copy.
  const half = (bytes: Uint8Array) => bytes.subarray(0, bytes.length >> 1);
  const connect = ({ disk, life }: Device) => {
    const ask = <Result>(operation: string, work: () => Result, cut?: () => Result) =>
      world.later(life, () => {
        const fault = faults.fault(operation);
        // Lists and deletions pass no cut, so even on a careless drive they fail as a whole.
        return fault === "cut" && isCareless && cut ? cut() : attempt(fault, work);
      });
    const find = (place: Map<string, Uint8Array>, path: string) => {
      const bytes = place.get(path);
      // An empty file still counts as present, because its array is an object and thus truthy.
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
      // The cloud takes over the array of the disk without copying it, so stored bytes must be
      // replaced, not changed in place. A cut upload stores half, then still reports a failure.
      uploadFile: (from, path) =>
        ask(
          `upload ${path}`,
          () => void stored.set(path, find(disk, from)),
          () => attempt("lose", () => void stored.set(path, half(find(disk, from)))),
        ),
      downloadFile: (path, target) =>
        ask(
          `download ${path}`,
          () => void disk.set(target.path, find(stored, path)),
          () => void disk.set(target.path, half(find(stored, path))),
        ),
      // Deleting a path that does not exist succeeds, since the answer of the map is dropped.
      deleteFile: (path) => ask(`delete ${path}`, () => void stored.delete(path)),
    };
    return { type, client };
  };
  return { connect, stored };
}

/**
 * The real client of a kind of drive, with its test server. Files are copied between the simulated disk and the host.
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
  // Collects the clients of all devices, so that stop can close them.
  const made: DriveClient[] = [];
  // Uploads and downloads of all devices go through this one host file, so two transfers must not
  // overlap.
  const passage = files.join(cacheDirectory, "passage");

  const connect = ({ disk, life }: Device) => {
    // A request that hangs uses a client with short time limits, to save time.
    const [patient, hasty] = [make(10), make(0.005)] as const;
    made.push(patient, hasty);
    const ask = <Result>(operation: string, work: (client: DriveClient) => Promise<Result>) =>
      world.later(life, async () => {
        const fault = faults.fault(operation);
        // One operation may need several requests, so the fault can start at a later one. With 1,
        // the first request passes and each further one fails; half of the choices are 0 and fail
        // at once.
        let goodOnes = world.pick([0, 0, 1, 2]) ?? 0;
        server.faults.fault = () => (goodOnes-- > 0 ? undefined : fault);
        // The client's own startRun reaches only the patient one, so the hasty one has to be
        // started here.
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
          // Without this, a download that ends without writing would hand over the bytes of the
          // previous transfer.
          await files.remove(passage);
          await real.downloadFile(path, { ...target, path: passage });
          disk.set(target.path, await files.readBytes(passage));
        }),
    };
    return { type, client };
  };
  const stop = async () => {
    // Faults end first, so that they cannot disturb the closing. A client that fails to close does
    // not keep the server from stopping.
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
    // Merges by type, so types that are not in the texts keep their stored value. With "lose", the
    // merge happens although the device is told of a failure.
    updateSyncData: (texts) =>
      world.later(life, () => attempt(faults.fault("update"), () => void Object.assign(stored, texts))),
  });
}
