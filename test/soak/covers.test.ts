// Three devices change and delete covers while the drive fails: the last choice wins, on all devices and on the drive.

import { expect, test } from "vitest";
import { type Faults, memoryDrive, randomFaults } from "./clouds";
import { Device, md5Of } from "./device";
import { coverOf, fileOf, things } from "./things";
import { World } from "./world";

const BOOKS = ["1", "2"];
/**
 * The COVERS variable takes JSON: {"first":40,"count":1} replays seed 40 alone, and without it
 * seeds 1 to 15 run.
 */
const { first = 1, count = 15 }: { first?: number; count?: number } = JSON.parse(process.env.COVERS ?? "{}");

const textOf = (bytes: Uint8Array) => new TextDecoder().decode(bytes);

/** Waits for the work only, not for what it has started in the background. */
async function until(world: World, work: Promise<unknown>): Promise<void> {
  const ending = { hasEnded: false };
  const end = () => Object.assign(ending, { hasEnded: true });
  // Both outcomes end the loop. A rejection then surfaces at the last await, where the caller
  // receives it.
  work.then(end, end);
  while (!ending.hasEnded && (await world.step()));
  await work;
}

async function runCovers(seed: number) {
  const world = new World(seed);
  // The drive is given this object, so replacing its function later turns failures on and off for
  // the same drive.
  const faults: Faults = { fault: () => undefined };
  const { connect, stored } = memoryDrive(world, faults, "webdav", world.chance(0.5));
  const devices = ["a", "b", "c"].map((name) => new Device(name, world, connect));
  // Looks up app and drive at each call, because a boot replaces both.
  const sync = (device: Device) => device.app.syncLibrary({ drive: device.drive });
  for (const device of devices) {
    await device.boot();
    device.app.ConfigService.setItem("defaultSyncOption", device.drive.type);
  }
  const [maker] = devices;
  for (const key of BOOKS)
    if (maker) await world.finish(Promise.resolve(things.book.write(maker, key, "", true)));
  for (const device of devices) await world.finish(sync(device));

  // Holds the file name and text that each book's cover should end with. A deleted cover has no
  // entry, so a file left over from it counts as wrong.
  const last = new Map(BOOKS.map((key) => [key, [`${key}.png`, textOf(fileOf(key))]]));
  // Failures start only after each device has had one sync without them.
  faults.fault = randomFaults(world, world.pick([0.03, 0.1, 0.3]) ?? 0);
  for (let act = 0; act < 30; act++) {
    const [device, key] = [world.pick(devices), world.pick(BOOKS)];
    if (!device || !key) break;
    const { CoverUtil } = device.app;
    // The chances apply one after another: 25% delete, 30% save (0.75 × 0.4), 36% sync (0.45 ×
    // 0.8) and the remaining 9% restart.
    if (world.chance(0.25)) {
      last.delete(key);
      await until(world, CoverUtil.deleteCover(key));
    } else if (world.chance(0.4)) {
      const name = `${key}.${world.pick(["png", "jpg"])}`;
      // Equal in size, so that covers cannot be told apart by it.
      const text = `cover ${world.now()}`;
      last.set(key, [name, text]);
      // The picked file lies outside documents/cover/, so the comparison at the end does not count
      // it.
      device.disk.set(`file:///${name}`, new TextEncoder().encode(text));
      await until(world, CoverUtil.saveCoverUri(key, `file:///${name}`));
    } else if (world.chance(0.8)) {
      await until(
        world,
        sync(device).catch(() => {}),
      );
    } else {
      await device.boot();
    }
    // Lets background work advance by up to 20 steps, so the next act can fall into the middle of
    // it. A draw of 3.4 gives four steps.
    for (let steps = world.random() * 20; steps > 0 && (await world.step()); steps--);
  }
  await world.finish(Promise.resolve());
  faults.fault = () => undefined;
  // One round is not enough: what c uploads in the first round comes after a and b have synced, so
  // they receive it in the second.
  for (let round = 0; round < 3; round++) for (const device of devices) await world.finish(sync(device));

  const coversIn = (files: Map<string, Uint8Array>, folder: string) =>
    Object.fromEntries(
      [...files]
        .filter(([path]) => path.startsWith(folder))
        .map(([path, bytes]) => [path.slice(folder.length), textOf(bytes)]),
    );
  for (const device of devices) device.kill();
  const wanted = Object.fromEntries(last.values());
  const found = [
    ...devices.map(({ disk }) => coversIn(disk, "file:///documents/cover/")),
    coversIn(stored, "cover/"),
  ];
  return { wanted, found };
}

test("the last chosen cover wins everywhere", { timeout: 0 }, async () => {
  const wrong: unknown[] = [];
  for (let seed = first; seed < first + count; seed++) {
    const { wanted, found } = await runCovers(seed);
    // Sorted, because the order in which files were written may differ between devices and does
    // not matter.
    if (
      found.some(
        (covers) =>
          JSON.stringify(Object.entries(covers).sort()) !== JSON.stringify(Object.entries(wanted).sort()),
      )
    )
      wrong.push({ seed, wanted, found });
  }
  expect(wrong).toEqual([]);
});

test("of covers that are picked at once, the last one stays", async () => {
  // Each seed lets the steps of the two picks follow one another in another order.
  for (let seed = 1; seed <= 20; seed++) {
    const world = new World(seed);
    const { connect } = memoryDrive(world, { fault: () => undefined }, "webdav", false);
    const device = new Device("a", world, connect);
    await device.boot();
    await world.finish(Promise.resolve(things.book.write(device, "1", "", true)));
    // Of different types, so that each deletes the other's file.
    const picks = ["first", "second"].map((text) => things.cover.write(device, "1", text));
    await world.finish(Promise.all(picks));
    const choice = device.app.ConfigService.getObjectConfig("1", "bookCovers", null);
    // The file and the stored choice must agree on the second pick. Its text has 6 bytes, whereas
    // "first" would give 5.
    expect([coverOf(device, "1"), choice], `seed ${seed}`).toEqual([
      "second",
      { name: "1.webp", size: 6, md5: md5Of(new TextEncoder().encode("second")) },
    ]);
    device.kill();
  }
});
