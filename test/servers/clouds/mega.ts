// A fake of MEGA. Unlike the real service, it knows the master key, and rejects uploads that it cannot decrypt and
// verify.

import * as crypto from "node:crypto";
import { type DriveServer, rerouteTo } from "../driveServer";
import { type SmallReply, type SmallRequest, startSmallServer } from "../frame";

const { randomBytes } = crypto;
const EMAIL = "a.reader.of.books@example.org";
const ROOT = "root";

/**
 * A node as the client sees it: h is its handle, p the handle of its parent, and t is 0 for a file
 * and 1 for a folder. The name is inside the encrypted attributes a, whose key is in k, itself
 * encrypted with the master key. The size s is set for files, and ts is in seconds.
 */
interface StoredNode {
  h: string;
  p: string;
  t: number;
  a: string;
  k: string;
  s?: number;
  ts: number;
}

/**
 * Keeps what the server decrypted next to the node. Tests read plain, downloads send sealed, and a
 * folder has neither.
 */
interface Entry {
  node: StoredNode;
  name: string;
  plain?: Buffer;
  sealed?: Buffer;
}

/**
 * In n, the commands "g" and "d" pass a handle, while "p" passes an array of new nodes.
 */
interface Command {
  a: string;
  user?: string;
  uh?: string;
  s?: number;
  t?: string;
  n?: string | Pick<StoredNode, "h" | "t" | "a" | "k">[];
}

/**
 * The entries and sessions are the live collections the server answers from, so a test that
 * removes a session makes the next command fail with -15.
 */
export interface MegaServer extends DriveServer {
  entries: Map<string, Entry>;
  sessions: Set<string>;
  /** The names of all commands received so far. */
  commands: string[];
  /** If this returns a reply, it is sent instead of the server's own. Transfers are called "ul" and "dl". */
  instead: (command: string) => SmallReply | undefined;
}

const text = (bytes: Buffer) => bytes.toString("base64url");
const bytesOf = (stored: string) => Buffer.from(stored, "base64url");
/**
 * The second argument of concat is the total length, and the rest is filled with zeros: 20 bytes
 * become 32, and 0 stay 0.
 */
const padded = (bytes: Buffer) => Buffer.concat([bytes], Math.ceil(bytes.length / 16) * 16);
const xor = (a: Buffer, b: Buffer) => Buffer.from(a.map((byte, at) => byte ^ (b[at] ?? 0)));
/**
 * Turns the 32 bytes of a file's key into its AES key. A folder's key has 16 bytes and comes out
 * unchanged, as xor counts missing bytes as zero.
 */
const fold = (key: Buffer) => xor(key.subarray(0, 16), key.subarray(16));
const numberOf = (bytes: Buffer) => BigInt(`0x${bytes.toString("hex")}`);

/**
 * Padding is off, so in the ECB and CBC modes the data must be a multiple of 16 bytes, or final
 * throws.
 */
function aes(
  way: "seal" | "open",
  mode: string,
  key: Buffer,
  data: Buffer,
  vector = Buffer.alloc(16),
): Buffer {
  const start = way === "seal" ? crypto.createCipheriv : crypto.createDecipheriv;
  const cipher = start(`aes-128-${mode}`, key, mode === "ecb" ? null : vector).setAutoPadding(false);
  return Buffer.concat([cipher.update(data), cipher.final()]);
}

/**
 * The nonce of 8 bytes is followed by a counter starting at zero. Encrypting and decrypting are
 * the same operation in CTR mode, so this serves both.
 */
const ctr = (key: Buffer, nonce: Buffer, data: Buffer) =>
  aes("seal", "ctr", key, data, Buffer.concat([nonce], 16));

/**
 * Computes a file's MAC block by block, while the client does it chunk by chunk. If the last chunk is full, MEGA's own
 * apps add nothing, and the client adds an empty chunk.
 */
function macOf(key: Buffer, nonce: Buffer, plain: Buffer, addsEmpty: boolean): Buffer {
  // ECB blocks are independent, so one cipher can serve all steps, each update returning its 16
  // bytes at once.
  const cipher = crypto.createCipheriv("aes-128-ecb", key, null);
  const [data, start] = [padded(plain), Buffer.concat([nonce, nonce])];
  let [state, all]: [Buffer, Buffer] = [start, Buffer.alloc(16)];
  // Chunks grow by 128 KiB up to 1 MiB, so the first boundaries are at 128, 384 and 768 KiB. The
  // variable at marks the end of the current block.
  for (let at = 16, size = 2 ** 17, boundary = size; at <= data.length; at += 16) {
    state = cipher.update(xor(state, data.subarray(at - 16, at)));
    if (at < boundary) continue;
    [state, all] = [start, cipher.update(xor(all, state))];
    size = Math.min(size + 2 ** 17, 2 ** 20);
    boundary += size;
  }
  // Comparing identity is enough: state is the very start buffer only if no block has followed the
  // last boundary, or the file is empty.
  if (state !== start || addsEmpty) all = cipher.update(xor(all, state));
  return Buffer.concat([0, 8].map((at) => xor(all.subarray(at, at + 4), all.subarray(at + 4))));
}

/**
 * Writes a number as its length in bits, in two bytes, and its bytes without leading zeros: 00 01
 * ff becomes 00 09 01 ff.
 */
function mpi(bytes: Buffer): Buffer {
  const bits = numberOf(bytes).toString(2).length;
  return Buffer.concat([Buffer.of(bits >> 8, bits & 255), bytes.subarray(-Math.ceil(bits / 8))]);
}

/**
 * Gives the key that encrypts the master key, and the hash sent at login. Version 1 ignores the
 * salt and mixes in the email address instead.
 */
function passwordKeys(version: number, password: Buffer, salt: Buffer): { key: Buffer; hash: Buffer } {
  if (version === 2) {
    const derived = crypto.pbkdf2Sync(password, salt, 100_000, 32, "sha512");
    return { key: derived.subarray(0, 16), hash: derived.subarray(16) };
  }
  const blocks = (bytes: Buffer) =>
    Array.from({ length: Math.ceil(bytes.length / 16) }, (_, at) =>
      padded(bytes).subarray(at * 16, at * 16 + 16),
    );
  // The blocks of the password are used as AES keys, not as data, so the ciphers are made once and
  // reused in every round.
  const steps = blocks(password).map((block) => crypto.createCipheriv("aes-128-ecb", block, null));
  let key: Buffer = Buffer.from("93c467e37db0c7a4d1be3f810152cb56", "hex");
  for (let round = 0; round < 65_536; round++) for (const step of steps) key = step.update(key);
  // With a zero plaintext, CBC encrypts the initialisation vector repeatedly.
  const email = Buffer.from(blocks(Buffer.from(EMAIL)).reduce(xor));
  // There are 16,384 zero blocks, hence as many encryptions, and only the result of the last one
  // is kept.
  const last = aes("seal", "cbc", key, Buffer.alloc(16 * 16_384), email).subarray(-16);
  return { key, hash: Buffer.concat([last.subarray(0, 4), last.subarray(8, 12)]) };
}

export async function startMega(version: 1 | 2 = 2): Promise<MegaServer> {
  // The space at the start and the ä catch a client that trims the password or encodes it other
  // than as UTF-8.
  const password = ` pässword ${text(randomBytes(9))}`;
  const [master, salt] = [randomBytes(16), randomBytes(32)];
  const login = passwordKeys(version, Buffer.from(password), salt);
  const { publicKey, privateKey } = crypto.generateKeyPairSync("rsa", { modulusLength: 1024 });
  const entries = new Map<string, Entry>();
  const uploads = new Map<string, { size: number; chunks: Map<number, Buffer> }>();
  const finished = new Map<string, Buffer>();

  function startSession() {
    // OpenSSL's coefficient is the inverse of q, MEGA's that of p, so p and q are swapped.
    const { p = "", q = "", d = "", qi = "" } = privateKey.export({ format: "jwk" });
    // With the zero byte added below, this fills the 128 bytes of the modulus, as RSA without
    // padding requires, and stays smaller than it. The leading 1 means that no byte is lost when
    // the id is treated as a number.
    const id = Buffer.concat([Buffer.of(1), randomBytes(126)]);
    const rsa = { key: publicKey, padding: crypto.constants.RSA_NO_PADDING };
    server.sessions.add(text(id.subarray(0, 43)));
    // The client has to unlock these in turn: the password gives the master key, that gives the
    // private key, and that gives the session id.
    return {
      k: text(aes("seal", "ecb", login.key, master)),
      privk: text(aes("seal", "ecb", master, padded(Buffer.concat([q, p, d, qi].map(bytesOf).map(mpi))))),
      csid: text(mpi(crypto.publicEncrypt(rsa, Buffer.concat([Buffer.of(0), id])))),
    };
  }

  // Nodes from the client and from create both pass through here, so both have to decrypt and
  // match their MAC.
  function store(p: string, sent: Pick<StoredNode, "t" | "a" | "k">, sealed?: Buffer): StoredNode {
    const key = aes("open", "ecb", master, bytesOf(sent.k));
    const attributes = String(aes("open", "cbc", fold(key), bytesOf(sent.a)));
    // The attributes are "MEGA", JSON and zero bytes. With a wrong key the prefix is missing, and
    // parsing the empty string throws.
    const name: string = JSON.parse(/^MEGA(.*?)\0*$/s.exec(attributes)?.[1] ?? "").n;
    const nonce = key.subarray(16, 24);
    const plain = sealed && ctr(fold(key), nonce, sealed);
    const isSound = [true, false].some(
      (addsEmpty) => !plain || macOf(fold(key), nonce, plain, addsEmpty).equals(key.subarray(24)),
    );
    if (!isSound) throw new Error("Wrong MAC");
    // The first key belongs to another user with whom the node is shared.
    const k = `other:${text(randomBytes(key.length))}/me:${sent.k}`;
    const node = {
      ...sent,
      h: text(randomBytes(6)),
      p,
      k,
      s: plain?.length,
      ts: Math.floor(Date.now() / 1_000),
    };
    entries.set(node.h, { node, name, plain, sealed });
    return node;
  }

  // The two login commands come before the session check, as the client has no session yet.
  // Negative numbers are error codes.
  function run({ a, user, uh, s = 0, t = "", n }: Command, sid: string): number | object {
    if (a === "us0") return { v: version, s: version === 2 ? text(salt) : undefined };
    if (a === "us") return user === EMAIL && uh === text(login.hash) ? startSession() : -9;
    if (!server.sessions.has(sid)) return -15;
    if (a === "f") {
      // The client cannot decrypt this node, as its attributes and key are random, so it has to
      // cope with such nodes in a listing.
      const foreign = {
        h: "foreign",
        p: ROOT,
        t: 1,
        a: text(randomBytes(16)),
        k: `x:${text(randomBytes(16))}`,
      };
      const nodes = [...entries.values()].map(({ node }) => node);
      return { f: [{ h: ROOT, p: "", t: 2 }, { h: "bin", p: "", t: 4 }, foreign, ...nodes] };
    }
    if (a === "u") {
      const id = text(randomBytes(6));
      uploads.set(id, { size: s, chunks: new Map() });
      return { p: `https://storage.example.org/ul/${id}` };
    }
    if (a === "p" && Array.isArray(n) && n[0]) {
      const sealed = finished.get(n[0].h);
      // For a new file, h holds the token of a finished upload, not a handle. A folder needs no
      // upload. Deleting the token afterwards means it works once.
      if ((t !== ROOT && !entries.has(t)) || (n[0].t === 0 && !sealed)) return -9;
      finished.delete(n[0].h);
      return { f: [store(t, n[0], sealed)] };
    }
    const entry = entries.get(String(n));
    if (!entry) return -9;
    if (a === "g") return { g: `https://storage.example.org/dl/${n}`, s: entry.node.s };
    return a === "d" && entries.delete(String(n)) ? 0 : -2;
  }

  function receive(id: string, offset: number, chunk: Buffer): Buffer | string {
    const upload = uploads.get(id);
    if (!upload) return "-8";
    // The limit grows with the number of earlier chunks: after three it is 512 KiB, and from the
    // eighth chunk on 1 MiB. A file of 300,000 bytes comes as 131,072 and 168,928.
    const most = Math.min([...upload.chunks.keys()].filter((at) => at < offset).length + 1, 8) * 2 ** 17;
    if (chunk.length !== Math.min(most, upload.size - offset)) return "-7";
    upload.chunks.set(offset, chunk);
    // The chunk that reaches the announced size ends the upload, and chunks are joined in order of
    // arrival, so they have to be sent in sequence.
    if (offset + chunk.length < upload.size) return "";
    const token = randomBytes(36);
    finished.set(text(token), Buffer.concat([...upload.chunks.values()]));
    return token;
  }

  function answer({ url, body }: SmallRequest): SmallReply {
    // A download path such as /dl/abc/0-131071 gives the area "dl", the id "abc" and an inclusive
    // range; an upload has a single offset as its place.
    const [, area = "", id = "", place = ""] = url.pathname.split("/");
    const command: Command = area === "cs" ? JSON.parse(String(body))[0] : { a: area };
    server.commands.push(command.a);
    const other = server.instead(command.a);
    if (other) return other;
    if (area === "cs") return { body: [run(command, url.searchParams.get("sid") ?? "")] };
    if (area === "ul") return { body: receive(id, Number(place), body) };
    const sealed = entries.get(id)?.sealed;
    const [first = 0, last = 0] = place.split("-").map(Number);
    return sealed ? { body: sealed.subarray(first, last + 1) } : { status: 404 };
  }

  // Siblings may share a name, and the one added last wins.
  const named = (parent: string | undefined, name: string) =>
    [...entries.values()].findLast((entry) => entry.node.p === parent && entry.name === name);

  // Builds a node as a client would. The first half of a file's key is xored with the second, so
  // that fold gives back the plain AES key.
  function create(parent: string, name: string, plain?: Buffer): StoredNode {
    const [key, nonce] = [randomBytes(16), randomBytes(8)];
    const rest = plain ? Buffer.concat([nonce, macOf(key, nonce, plain, false)]) : Buffer.alloc(0);
    const a = text(aes("seal", "cbc", key, padded(Buffer.from(`MEGA${JSON.stringify({ n: name })}`))));
    const k = text(aes("seal", "ecb", master, Buffer.concat([xor(key, rest), rest])));
    return store(parent, { t: plain ? 0 : 1, a, k }, plain && ctr(key, nonce, plain));
  }

  const small = await startSmallServer(answer, { faultReplies: { busy: { body: [-4] } } });
  // Login compares the address with its lower-case form, so a client has to convert the upper-case
  // one given here.
  const server: MegaServer = {
    record: { email: EMAIL.toUpperCase(), password },
    refusedRecord: { email: EMAIL, password: password.trim() },
    reroute: rerouteTo(small.url),
    faults: small,
    stop: small.stop,
    entries,
    sessions: new Set(),
    commands: [],
    instead: () => undefined,
    async read(path) {
      let handle: string | undefined = ROOT;
      for (const name of ["VeldoReader", ...path.split("/")]) handle = named(handle, name)?.node.h;
      return entries.get(handle ?? "")?.plain;
    },
    async write(path, bytes) {
      const folders = ["VeldoReader", ...path.split("/")];
      const name = folders.pop() ?? "";
      const parent = folders.reduce(
        (above, next) => (named(above, next)?.node ?? create(above, next)).h,
        ROOT,
      );
      // The old file is removed first, so that a rewrite does not leave two files of the same
      // name.
      entries.delete(named(parent, name)?.node.h ?? "");
      create(parent, name, bytes);
    },
  };
  return server;
}
