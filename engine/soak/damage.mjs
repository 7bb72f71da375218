// Creates damaged copies of a file: random changes to its bytes, or to one entry of an otherwise intact archive.

import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";

/** A seeded random generator of integers below a bound. */
export function randomFrom(seed) {
  // The state belongs to the returned function, so the same seed and the same order of calls
  // repeat the same damage. An added or moved call changes everything drawn after it.
  let state = seed;
  return (below) => {
    state = (state + 0x9e3779b9) | 0;
    let mixed = Math.imul(state ^ (state >>> 16), 0x21f0aaad);
    mixed = Math.imul(mixed ^ (mixed >>> 15), 0x735a2d97);
    // The unsigned shift keeps the remainder from being negative, and a bound of 0 yields 0
    // instead of NaN.
    return ((mixed ^ (mixed >>> 15)) >>> 0) % Math.max(1, below);
  };
}

const ofBytes = {
  "cut off": (bytes, random) => bytes.subarray(0, random(bytes.length)),
  "bytes changed": (bytes, random) => change(bytes, bytes.length, 30, random),
  "head changed": (bytes, random) => change(bytes, Math.min(bytes.length, 600), 4, random),
  "a block of zeros": (bytes, random) => {
    const start = random(bytes.length);
    // Clears 1 to 20,000 bytes, or fewer where the file ends first.
    return new Uint8Array(bytes).fill(0, start, start + 1 + random(20_000));
  },
  "a block missing": (bytes, random) => {
    const start = random(bytes.length);
    return Buffer.concat([bytes.subarray(0, start), bytes.subarray(start + 1 + random(5000))]);
  },
};

/**
 * Reads each byte as one character and writes it back the same way, so bytes outside the matches
 * survive in any encoding.
 */
const inText = (pattern, replace) => (bytes, random) =>
  strToU8(
    strFromU8(bytes, true).replace(pattern, (...found) => replace(random, ...found)),
    true,
  );

const ofEntry = {
  ...ofBytes,
  emptied: () => new Uint8Array(),
  "body emptied": inText(/(<body[^>]*>)[\s\S]*(<\/body>)/, (_, __, start, end) => start + end),
  "tags missing": inText(/<[^<>]*>/g, (random, tag) => (random(12) ? tag : "")),
  "numbers changed": inText(/\d+/g, (random, number) =>
    random(6) ? number : ["0", "-1", "99999999999"][random(3)],
  ),
};

/**
 * At most `count` bytes differ, as a position can be drawn twice or receive its old value.
 */
function change(bytes, within, count, random) {
  const copy = new Uint8Array(bytes);
  for (let i = 0; i < count; i++) copy[random(within)] = random(256);
  return copy;
}

/**
 * About two in three archives get one damaged entry; all other files are damaged as raw bytes.
 */
export function damage(bytes, random) {
  const pick = (list) => list[random(list.length)];
  const entries = random(3) ? entriesOf(bytes) : {};
  const names = Object.keys(entries);
  if (!names.length) {
    const how = pick(Object.keys(ofBytes));
    return { bytes: ofBytes[how](bytes, random), how };
  }
  // Damaged pictures are harmless, and there are many of them.
  const texts = names.filter((name) => entries[name].subarray(0, 8).includes(0x3c));
  // Four times in five the choice is limited to entries with a "<" among their first eight bytes,
  // if there are any.
  const name = pick(random(5) && texts.length ? texts : names);
  const how = pick([...Object.keys(ofEntry), "lost"]);
  if (how === "lost") delete entries[name];
  else entries[name] = ofEntry[how](entries[name], random);
  return { bytes: zipSync(entries, { level: 1 }), how: `${name}: ${how}` };
}

function entriesOf(bytes) {
  try {
    // Zip files start with "PK". Anything else, or an archive that can't be unpacked, gives no
    // entries, which sends damage() to the raw bytes.
    return bytes[0] === 0x50 && bytes[1] === 0x4b ? unzipSync(bytes) : {};
  } catch {
    return {};
  }
}
