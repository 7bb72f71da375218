// Two simulated devices with a drive in memory, for tests that play a scenario step by step.

import { onTestFinished } from "vitest";
import type { DriveType } from "@/kit/drives/driveKinds";
import { type Faults, memoryDrive, memoryServer } from "./clouds";
import { Device } from "./device";
import { type ThingName, things } from "./things";
import { World } from "./world";

export async function setUp(hasServer = false, type: DriveType = "s3compatible") {
  const world = new World(1);
  const operations: string[] = [];
  let failing = /^$/;
  const meanwhile = new Map<string, () => unknown>();
  const faults: Faults = {
    fault(operation) {
      operations.push(operation);
      meanwhile.get(operation)?.();
      meanwhile.delete(operation);
      return failing.test(operation) ? "fail" : undefined;
    },
  };
  const { connect, stored } = memoryDrive(world, faults, type, false);
  const serverOf = hasServer ? memoryServer(world, faults) : undefined;
  const [a, b] = [new Device("a", world, connect), new Device("b", world, connect)];
  for (const device of [a, b]) {
    await device.boot();
    onTestFinished(() => device.kill());
  }
  const fail = (operations: RegExp) => {
    failing = operations;
  };
  /** Adds a device; one that is like another starts with a copy of its data. */
  const join = async (like?: Device) => {
    const device = new Device("c", world, connect);
    if (like) device.copyFrom(like);
    await device.boot();
    onTestFinished(() => device.kill());
    return device;
  };
  return {
    fail,
    join,
    a,
    b,
    world,
    serverOf,
    stored,
    operations,
    /** Lets a test act as a user while an operation is running. */
    meanwhile,
    text: (path: string) => new TextDecoder().decode(stored.get(path)),
    put: (path: string, text: string) => stored.set(path, new TextEncoder().encode(text)),
    make: (device: Device, kind: ThingName, key: string, text = "text") =>
      world.finish(Promise.resolve(things[kind].write(device, key, text, true))),
    /** Runs a sync. Operations that match `fails` fail. */
    sync(device: Device, fails = /^$/) {
      fail(fails);
      operations.length = 0;
      return world.finish(device.app.syncLibrary({ drive: device.drive, server: serverOf?.(device) }));
    },
  };
}

export const all = async (device: Device, kind: ThingName) =>
  Object.fromEntries(await things[kind].read(device));
