// A simulated device: runs the app's own modules on a device layer in memory, and loads them again at each boot. Only
// what the real host would have on its disk survives a kill.

import { createHash } from "node:crypto";
import { join } from "node:path";
import { build } from "esbuild";
import type { Database } from "sql.js";
import initSqlJs from "sql.js/dist/sql-wasm-inline.js";
import { DeviceError } from "@/device/deviceError";
import type { StoreChange } from "@/device/host/hostProtocol";
import type { archives as realArchives } from "@/device/storage/archives";
import { files as realFiles } from "@/device/storage/files";
import type { DriveClient } from "@/kit/drives/driveClient";
import type { SyncUtil } from "@/kit/drives/syncUtil";
import { World } from "./world";

export type App = typeof import("./app");

/** Modules that the simulation replaces, and the drives' clients, which it does not need. */
const replaced =
  /\/(files|archives|host|hostChannel|deviceError|i18n|syncService|veldoSync|explainFailure|sql-wasm-inline\.js)$|\/clients\//;

/**
 * Built once for all devices. Each boot runs the resulting text again and so gets modules with
 * fresh state.
 */
const bundled = await build({
  entryPoints: [join(import.meta.dirname, "app.ts")],
  bundle: true,
  write: false,
  format: "cjs",
  // Bundles dynamic imports too, so that their modules are replaced as well.
  supported: { "dynamic-import": false },
  plugins: [
    {
      name: "device",
      // Shortens a path such as @/device/storage/files to its last part and leaves it out of the
      // bundle. The bundle then requires "files", which boot answers from its table of modules.
      setup: (builder) =>
        builder.onResolve({ filter: replaced }, ({ path }) => ({
          path: path.split("/").at(-1),
          external: true,
        })),
    },
  ],
});
/**
 * The bundle's text becomes a function body, so these parameters hide the globals of the same
 * names. Other globals remain those of Node.
 */
const startApp = new Function(
  "module",
  "require",
  "Date",
  "Math",
  "setTimeout",
  "console",
  bundled.outputFiles[0]?.text ?? "",
);
const sql = await initSqlJs();

/**
 * Without bytes, as for a missing file, this gives the hash of empty content.
 */
export const md5Of = (bytes: Uint8Array = new Uint8Array()) => createHash("md5").update(bytes).digest("hex");
/**
 * Shared by all devices and never emptied, so an archive's number stays valid for the whole
 * process.
 */
const packed = new Map<string, Map<string, Uint8Array>>();

export class Device {
  /**
   * Maps full file URIs to contents. Folders have no entries of their own and exist only as
   * beginnings of paths.
   */
  readonly disk = new Map<string, Uint8Array>();
  app!: App;
  drive!: SyncUtil;
  /** Identifies the time from one boot to the next. */
  life = {};
  /** The app's own random numbers, apart from those that decide what happens. */
  private readonly dice: World;
  /** How far the device's clock is ahead, in milliseconds. Applies from the next start. */
  clockError = 0;
  /**
   * An item is kept either whole in texts or split by key in objects, where each value is JSON. A
   * change of the other kind moves it across.
   */
  private readonly texts: Record<string, string> = {};
  private readonly objects: Record<string, Record<string, string>> = {};
  private readonly secrets = new Map<string, string>();
  /**
   * Database statements that no saved image covers yet, in ascending order of number.
   */
  private statements: { number: number; table: string; sql: string; values: unknown[] }[] = [];
  private lastStatement = 0;
  private readonly databases = new Set<Database>();

  constructor(
    readonly name: string,
    private readonly world: World,
    private readonly connect: (device: Device) => { type: string; client: DriveClient },
  ) {
    this.secrets.set("device_uuid", name);
    // The seed is made of up to four bytes of the name: "a" gives 97. Names that share their first
    // four bytes draw the same numbers, and an empty name throws.
    this.dice = new World(Buffer.from(name).readUIntBE(0, Math.min(name.length, 4)));
  }

  /** Ends the app at once, whatever it is doing. */
  kill(): void {
    // Turns are requested under this object, which lets the world drop those of the ended app. The
    // disk and the stored items stay as they are.
    this.world.forget(this.life);
    for (const database of this.databases) database.close();
    this.databases.clear();
  }

  async boot(): Promise<void> {
    this.kill();
    // A local constant, so that callbacks made during this boot stay tied to it after a later boot
    // has replaced the field. It must be set before files() is called, which reads the field.
    const life = {};
    this.life = life;
    const { world, databases, clockError } = this;
    // Writes one line per entry: key "1" with value {"a":1} becomes "1", a tab and {"a":1}. Tabs
    // and line breaks inside a key are escaped by JSON, so they cannot be taken for separators.
    const lines = (entries: object) =>
      Object.entries(entries).map(([key, json]) => `${JSON.stringify(key)}\t${json}`);
    const objects = Object.entries(this.objects).map(([name, entries]) => [name, lines(entries).join("\n")]);
    // A snapshot: changes that the app stores later do not alter what it was started with.
    const boot = { texts: { ...this.texts }, objects: Object.fromEntries(objects), late: {} };
    class TrackedDatabase extends sql.Database {
      constructor(image?: Uint8Array) {
        // A copy, because SQLite modifies the bytes that it receives.
        super(image?.slice());
        databases.add(this);
      }
    }
    // Answers the bundle's require calls by short name; a name without an entry yields undefined.
    // DeviceError is the same class that the simulated files throw, so instanceof works inside the
    // app.
    const modules: Record<string, object> = {
      files: {
        files: this.files(),
        documentDirectory: "file:///documents/",
        cacheDirectory: "file:///cache/",
      },
      archives: { archives: this.archives() },
      host: {
        host: () => ({ boot }),
        callHost: async (name: string, data: Record<string, string>) => this.serve(name, data),
      },
      hostChannel: {
        sendChange: (change: StoreChange) => this.store(change),
        // The change is stored at once, but its confirmation takes a turn. A kill in between
        // leaves a stored change that the app never saw confirmed.
        saveChange: (change: StoreChange) => {
          const number = this.store(change);
          return world.turn(life, "host").then(() => number);
        },
      },
      deviceError: { DeviceError },
      i18n: { i18n: { t: (text: string) => text } },
      explainFailure: { explainFailure: (_name: string, error: unknown) => String(error) },
      syncService: { SyncService: { getSyncUtil: async () => this.drive } },
      veldoSync: { syncServer: () => undefined },
      "sql-wasm-inline.js": async () => ({ Database: TrackedDatabase }),
    };
    class Clock extends Date {
      static now = () => world.now() + clockError;
    }
    // Pauses for drawing end at once. The delayed write of a database file happens only sometimes before a kill.
    const setTimeout = (run: () => void, delay: number) => {
      // Apart from zero, the length of a delay is ignored: one callback in ten gets a turn and the
      // others never run.
      if (delay === 0) queueMicrotask(run);
      else if (world.chance(0.1)) void world.turn(life).then(run);
    };
    const module = { exports: {} as App };
    // Inherits everything else from Math and replaces only random.
    const math = Object.create(Math, { random: { value: () => this.dice.random() } });
    // The arguments must follow the order of the parameter names given to the Function
    // constructor.
    startApp(module, (name: string) => modules[name], Clock, math, setTimeout, { error: () => {} });
    // Read only after the run, because the bundle may assign a new object to module.exports.
    this.app = module.exports;
    const { type, client } = this.connect(this);
    // Built anew at each boot, since the class belongs to the modules just loaded.
    this.drive = new this.app.SyncUtil(type, {}, { client, pace: 0 });
    for (const table of ["books", "notes", "bookmarks"] as const)
      await this.app.DatabaseService.getConnection(table);
  }

  /** Takes over another device's data folder. */
  copyFrom(other: Device): void {
    for (const [path, bytes] of other.disk) this.disk.set(path, bytes);
    for (const [name, value] of other.secrets) this.secrets.set(name, value);
    Object.assign(this.texts, other.texts);
    // Cloned, because store changes the inner objects in place and would otherwise change them for
    // both devices.
    Object.assign(this.objects, structuredClone(other.objects));
    this.statements = [...other.statements];
    this.lastStatement = other.lastStatement;
  }

  /** As when the drive has refused the credential and the user enters a new one. */
  bindAnew(): void {
    const { type, client } = this.connect(this);
    this.drive = new this.app.SyncUtil(type, {}, { client, pace: 0 });
    this.app.markFilesDue();
  }

  /** Creates a backup and returns the archive. */
  async backUp(): Promise<Uint8Array> {
    await this.app.writeBackup("file:///cache/backup.zip", () => {});
    return this.disk.get("file:///cache/backup.zip") ?? new Uint8Array();
  }

  async restore(archive: Uint8Array): Promise<void> {
    // Stands in for a picked file: the app names a folder, and the archive appears there.
    const copyInto = async (folder: string) => {
      this.disk.set(`${folder}/picked.zip`, archive);
      return `${folder}/picked.zip`;
    };
    if (!(await this.app.restoreFrom({ copyInto }))) throw new Error("The backup was not restored");
  }

  /**
   * Setting a secret also returns it. Any other service is treated as reading a secret, with null
   * for a missing one.
   */
  private serve(service: string, { name = "", value = "", table }: Record<string, string>): unknown {
    if (service === "store/statements") return this.statements.filter((kept) => kept.table === table);
    if (service === "secure/set") this.secrets.set(name, value);
    return this.secrets.get(name) ?? null;
  }

  /**
   * Applies one change without waiting, so a kill cannot split it, and returns the number of the
   * latest statement.
   */
  private store(change: StoreChange): number {
    if (change.kind === "text" || change.kind === "remove") {
      delete this.objects[change.name];
      if (change.kind === "text") this.texts[change.name] = change.text;
      else delete this.texts[change.name];
    } else if (change.kind === "entry") {
      // The first change to a single entry splits an item that was stored as text. The text must
      // be read before it is deleted below.
      const entries = this.objects[change.name] ?? entriesIn(this.texts[change.name]);
      delete this.texts[change.name];
      this.objects[change.name] = entries;
      // Null removes the entry. A stored null value arrives as the text "null" and is kept.
      if (change.json === null) delete entries[change.key];
      else entries[change.key] = change.json;
    } else if (change.kind === "statement") {
      // The number comes after the spread, so it wins over one in the change. Numbers run on
      // across all tables.
      this.statements.push({ ...change, number: ++this.lastStatement });
      // Entries that belong to a statement are stored in the same call, so neither survives
      // without the other.
      for (const entry of change.entries ?? []) this.store({ kind: "entry", ...entry });
    } else if (change.kind === "imaged") {
      // Drops the statements that the table's saved image already contains. With 4, 5 and 6 kept
      // and upTo 5, only 6 stays. Without upTo, all of the table's statements go.
      const upTo = change.upTo ?? this.lastStatement;
      this.statements = this.statements.filter(
        ({ table, number }) => table !== change.table || number > upTo,
      );
    }
    return this.lastStatement;
  }

  private files(): Partial<typeof realFiles> {
    const { disk, world, life } = this;
    const read = (path: string) => {
      const bytes = disk.get(path);
      if (!bytes) throw new DeviceError({ code: "missing", message: path });
      return bytes;
    };
    const put = async (path: string, bytes: Uint8Array) => {
      // Written before the turn, so a kill during the wait leaves the file complete although the
      // app never hears of it.
      disk.set(path, bytes);
      await world.turn(life);
    };
    const facts = (path: string) => ({ isFolder: false, size: disk.get(path)?.length ?? 0, modified: 0 });
    // The added slash keeps siblings apart: removing /a/b takes /a/b/c along but not /a/bc.
    const isWithin = (path: string, removed: string) => path === removed || path.startsWith(`${removed}/`);
    const remove = (paths: readonly string[]) => {
      for (const path of [...disk.keys()])
        if (paths.some((removed) => isWithin(path, removed))) disk.delete(path);
    };
    return {
      join: realFiles.join,
      // A missing file gets size 0 and the hash of empty content, so only exists tells it from an
      // empty one.
      info: async (path) => ({ exists: disk.has(path), ...facts(path), md5: md5Of(disk.get(path)) }),
      async list(folder) {
        const start = `${folder.replace(/\/$/, "")}/`;
        const below = [...disk.keys()].filter((path) => path.startsWith(start));
        const names = new Set(below.map((path) => path.slice(start.length).split("/")[0] ?? ""));
        return [...names].map((name) => ({
          name: decodeURIComponent(name),
          ...facts(start + name),
          isFolder: !disk.has(start + name),
        }));
      },
      readBytes: async (path) => read(path),
      readText: async (path) => new TextDecoder().decode(read(path)),
      write: (path, content) =>
        put(path, content instanceof Uint8Array ? content : new TextEncoder().encode(String(content))),
      copy: async (from, to) => put(to, read(from)),
      // No turn comes between the two changes, so a kill cannot leave the file at both paths.
      move: async (from, to) => {
        disk.set(to, read(from));
        disk.delete(from);
      },
      async moveAll(moves) {
        // Here this is the returned object, not the device, so moveAll must be called as its
        // method.
        for (const { from, to } of moves) await this.move?.(from, to);
      },
      remove: async (path) => remove([path]),
      removeAll: async (paths) => remove(paths),
    };
  }

  /** An archive's bytes only hold its number, so devices can exchange archives. */
  private archives(): Partial<typeof realArchives> {
    const { disk } = this;
    // A file that holds no known archive number counts as an archive without content.
    const contentOf = (path: string) => packed.get(new TextDecoder().decode(disk.get(path))) ?? new Map();
    return {
      list: async (path) => [...contentOf(path).keys()].map((name) => ({ name, size: 1 })),
      async pack(files, to) {
        // Takes the contents as they are now, so later writes do not alter the archive. A missing
        // file is packed as empty.
        const content = new Map(files.map(({ name, from }) => [name, disk.get(from) ?? new Uint8Array()]));
        packed.set(`archive ${packed.size}`, content);
        // The map has grown by one since the key was made: the first archive is stored as "archive
        // 0" when the size is already 1.
        disk.set(to, new TextEncoder().encode(`archive ${packed.size - 1}`));
      },
      async unpack(path, wanted) {
        for (const { name, to } of wanted) disk.set(to, contentOf(path).get(name) ?? new Uint8Array());
      },
    };
  }
}

/** Splits an item that was stored as one text into its entries. */
function entriesIn(text: string | undefined): Record<string, string> {
  // A missing item falls back to {} and yields no entries.
  const entries = Object.entries(JSON.parse(text || "{}"));
  // Each value becomes JSON again, the form in which store keeps entries: {"a":1,"b":[2]} gives a
  // as "1" and b as "[2]".
  return Object.fromEntries(entries.map(([key, value]) => [key, JSON.stringify(value)]));
}
