// Test cases that every implementation of the device layer has to pass, in the browser with its host and on phones.
// Each case receives the modules and an empty folder.

import assert from "node:assert/strict";
import { strToU8, zipSync } from "fflate";

/**
 * Refers to the modules only as types, which vanish at run time, so each platform can pass its own
 * implementation.
 */
interface Device {
  files: typeof import("../src/device/storage/files").files;
  archives: typeof import("../src/device/storage/archives").archives;
  secureStore: typeof import("../src/device/storage/secureStore").secureStore;
}

/** Compares JSON, because the two values may come from different JavaScript realms, so their prototypes differ. */
const same = (found: unknown, wanted: unknown) => assert.equal(JSON.stringify(found), JSON.stringify(wanted));

const folder = "file:///documents/contract";

/**
 * Maps the name of a case to its steps. A case fails by rejecting, so a runner has to await it.
 */
export const deviceContract: Record<string, (device: Device) => Promise<void>> = {
  "rejects paths that lead out of the app's folders": async ({ files }) => {
    // The same escape in three spellings: plain, with encoded dots, and with encoded slashes. The
    // last one decodes to a/../../private, which ends one level above documents.
    const refused = [
      "file:///documents/../private",
      "file:///documents/%2e%2e/private",
      "file:///documents/a%2f..%2f..%2fprivate",
    ];
    for (const address of refused) {
      await assert.rejects(files.readText(address), address);
      await assert.rejects(files.write(address, "x"), address);
    }
    await assert.rejects(files.write("file:///etc/x", "x"));
    await assert.rejects(files.write("file:///assets/x", "x"), { code: "denied" });
    // The root folder itself must stay, even though it lies within the permitted area.
    await assert.rejects(files.remove("file:///documents/"), { code: "denied" });
    // Joining is synchronous, so the error is thrown and not delivered by a promise.
    assert.throws(() => files.join(folder, ".."), { code: "denied" });
  },

  "distinguishes a missing file from other errors, and reads what was written": async ({ files }) => {
    // In a URL, a bare # would start the fragment and cut the name short, so join has to encode
    // it.
    const path = files.join(folder, "Ein Buch #1.txt");
    await files.write(path, "Größe");
    assert.equal(await files.readText(path), "Größe");
    const { size, md5 } = await files.info(path, { md5: true });
    // Sizes count bytes: the five letters take seven in UTF-8, as ö and ß need two each.
    same({ size, md5 }, { size: 7, md5: "d248453369cf82a6a64617f1357089c5" });
    // Asking for info about a missing file is no error, unlike reading or listing it.
    assert.equal((await files.info(`${folder}/none`)).exists, false);
    await assert.rejects(files.readText(`${folder}/none`), { code: "missing" });
    await assert.rejects(files.list(`${folder}/none`), { code: "missing" });
    await files.makeFolder(`${folder}/folder`);
    await assert.rejects(files.write(`${folder}/folder`, "x"));
    const entries = await files.list(folder);
    same(
      entries.map(({ name, isFolder }) => [name, isFolder]),
      [
        ["Ein Buch #1.txt", false],
        ["folder", true],
      ],
    );
  },

  "writes long texts and many bytes correctly, although they are sent in pieces": async ({ files }) => {
    // Each emoji takes two UTF-16 units, and the odd number of letters puts the first at 199,999
    // and 200,000. A cut at 200,000, or at any even position after it, would split a pair.
    const text = `${"a".repeat(199_999)}${"😀".repeat(200_000)}é`;
    await files.write(`${folder}/long`, text);
    assert.ok((await files.readText(`${folder}/long`)) === text);
    // The pattern repeats every 251 bytes, so pieces of a round size that are lost or swapped
    // would change it.
    const bytes = new Uint8Array(2_500_000).map((_, at) => at % 251);
    await files.write(`${folder}/long`, bytes);
    const written = await files.readBytes(`${folder}/long`);
    assert.ok(written.length === bytes.length && written.every((byte, at) => byte === bytes[at]));
    // Writing nothing must still empty the existing file.
    await files.write(`${folder}/long`, "");
    assert.equal((await files.info(`${folder}/long`)).size, 0);
  },

  "replaces, copies and appends files, and reads a part of one": async ({ files }) => {
    await files.write(`${folder}/a`, "old");
    await files.write(`${folder}/b`, "0123456789");
    // Moving onto an existing file replaces it.
    await files.move(`${folder}/b`, `${folder}/a`);
    assert.equal(await files.readText(`${folder}/a`), "0123456789");
    // Offset 3 and length 2 of "0123456789" give "34", the bytes 0x33 and 0x34.
    same([...(await files.readBytes(`${folder}/a`, 3, 2))], [0x33, 0x34]);
    assert.equal(await files.digest(`${folder}/a`, "sha1", 3, 2), "f1f836cb4ea6efb2a0b1b99f41ad8b103eff4b59");
    // The folders deep and er do not exist yet, so copying has to create them.
    await files.copy(`${folder}/a`, `${folder}/deep/er/c`);
    await files.append(`${folder}/deep/er/c`, "!");
    await files.removeAll([`${folder}/a`, `${folder}/none`]);
    // One of the removed paths never existed, which must not be an error. What remains is the copy
    // with its ten digits and the appended mark, 11 bytes.
    assert.equal((await files.info(folder, { total: true })).size, 11);
  },

  "extracts and creates archives": async ({ files, archives }) => {
    const content = { "a/ü [1].png": new Uint8Array([1, 2, 3]), "b.txt": strToU8("b") };
    await files.write(`${folder}/comic.cbz`, new Uint8Array(zipSync(content)));
    const sizes = (await archives.list(`${folder}/comic.cbz`)).map(({ name, size }) => [name, size]);
    same(sizes, [
      ["a/ü [1].png", 3],
      ["b.txt", 1],
    ]);
    // Spaces, brackets and # have to work in the target as well, and the folder is new.
    const cover = files.join(folder, "Cover [1]", "#1.png");
    await archives.extract(`${folder}/comic.cbz`, "a/ü [1].png", cover);
    same([...(await files.readBytes(cover))], [1, 2, 3]);
    const missing = archives.extract(`${folder}/comic.cbz`, "c.png", `${folder}/c.png`);
    await assert.rejects(missing, { code: "missing" });

    // Packs the same picture twice, once compressed and once only stored.
    const packed = [true, false].map((compress) => ({
      name: `in/${compress}.png`,
      from: cover,
      compress,
    }));
    await archives.pack(packed, `${folder}/own.zip`, () => {});
    const wanted = packed.map(({ name }, index) => ({ name, to: `${folder}/out${index}` }));
    await archives.unpack(`${folder}/own.zip`, wanted, () => {});
    // out1 comes from the second entry, the one packed without compression.
    same([...(await files.readBytes(`${folder}/out1`))], [1, 2, 3]);
  },

  "stores secrets under any name": async ({ secureStore }) => {
    assert.equal(await secureStore.get("a b/ü"), null);
    await secureStore.set("a b/ü", "secret");
    // Differs from the first name only in the slash, so a store that replaces special characters
    // with an underscore would mix the two up.
    await secureStore.set("a b_ü", "another");
    assert.equal(await secureStore.get("a b/ü"), "secret");
    await secureStore.remove("a b/ü");
    assert.equal(await secureStore.get("a b/ü"), null);
  },
};
