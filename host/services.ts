// The services that the app can call, by name.

import { once } from "node:events";
import { hostname, platform, release } from "node:os";
import type { HttpRequestHead, SystemFacts } from "../src/device/host/hostProtocol";
import { refuseFlood } from "../src/device/largest";
import { type Service, streamReply, withProgress } from "./appServer";
import { Archives } from "./archives";
import { cipherServices } from "./ciphers";
import { cloudFolder } from "./cloudFolder";
import type { DataStore } from "./dataStore";
import type { HostFiles } from "./files";
import { browse } from "./folderPicker";
import type { LocalServer } from "./localServer";
import { Outside } from "./outside";
import { HostFailure, type Paths } from "./paths";
import type { RemoteServers } from "./remote/remoteServers";
import { remoteServices } from "./remote/remoteServices";
import { homeFolder, scanForBooks } from "./scan";
import type { SecureStore } from "./secureStore";
import { Speech } from "./speech";
import { serveTransfers } from "./transferServer";
import { upload } from "./upload";

export interface HostParts {
  files: HostFiles;
  paths: Paths;
  store: DataStore;
  secure: SecureStore;
  localServer: LocalServer;
  remote: RemoteServers;
  /**
   * A function, so that the origin is read at each use and not when the services are made.
   */
  appOrigin: () => string;
}

/**
 * The services made by one call share one Archives and one Speech. Their `data` is untyped, so
 * each service converts its fields with the helpers at the end before it passes them on.
 */
export function makeServices(parts: HostParts): Record<string, Service> {
  const { files, paths, store, secure, localServer } = parts;
  const archives = new Archives(paths);
  const speech = new Speech();
  // The app may request pages of the local server: those URLs contain its secret.
  const outside = new Outside(
    (url) => url.port === new URL(parts.appOrigin()).port || localServer.refuses(url),
  );
  // Shared by both upload services; they differ in whether progress is reported and in how the
  // server's answer is returned.
  async function sendFile(
    data: Record<string, unknown>,
    gone: AbortSignal,
    report?: (progress: unknown) => void,
  ) {
    // `upload` is handed the request directly and not through `outside`, so the address is checked
    // here, before the file is touched.
    await outside.check(new URL(text(data.url)));
    const range = { offset: Number(data.offset), length: Number(data.length) };
    // `before` and `after` have to be sent even if there is nothing to add: an empty text passes,
    // a missing one is refused.
    const shape = { ...range, before: text(data.before), after: text(data.after) };
    return upload(requestHead(data), paths.forRead(text(data.from)), shape, gone, report);
  }
  return {
    "files/info": ({ data }) =>
      files.info(text(data.path), { md5: data.md5 === true, total: data.total === true }),
    "files/digest": ({ data }) =>
      files.digest(
        text(data.path),
        text(data.algorithm),
        Number(data.offset),
        Number(data.length ?? Infinity),
      ),
    "files/list": ({ data }) => files.list(text(data.path)),
    "files/names": ({ data }) => files.names(text(data.path)),
    "files/read": async ({ data, response }) => {
      // Without a length the largest exact whole number is used, so that a caller who gives only
      // an offset sets no practical limit.
      const length = data.length === undefined ? Number.MAX_SAFE_INTEGER : Number(data.length);
      const bytes = await files.readBytes(text(data.path), Number(data.offset ?? 0), length);
      response.setHeader("Content-Type", "application/octet-stream");
      response.end(bytes);
    },
    "files/write": ({ data, request }) => files.write(text(data.path), request),
    "files/append": ({ data, request }) => files.append(text(data.path), request),
    "files/makeFolder": ({ data }) => files.makeFolder(text(data.path)),
    "files/remove": ({ data }) => files.remove(text(data.path)),
    "files/removeAll": async ({ data }) => {
      // Accepts one path or a list; if `paths` is missing, `text` refuses the request. The
      // removals run at the same time, so when one fails, others may already be done or still go
      // on.
      await Promise.all([data.paths].flat().map((path) => files.remove(text(path))));
    },
    "files/copy": ({ data }) => files.copy(text(data.from), text(data.to)),
    "files/move": ({ data }) => files.move(text(data.from), text(data.to)),
    "files/moveAll": ({ data }) =>
      files.moveAll(records(data.moves).map(({ from, to }) => ({ from: text(from), to: text(to) }))),
    "files/unzip": ({ data }) => archives.unzip(text(data.from), text(data.to)),

    "archives/list": ({ data }) => archives.list(text(data.path)),
    "archives/extract": ({ data }) => archives.extract(text(data.path), text(data.name), text(data.to)),
    "archives/extractAll": ({ data }) => archives.extractAll(text(data.path), targetsOf(data.wanted)),
    "archives/unpack": ({ data, response, gone: signal }) =>
      withProgress(response, (report) =>
        archives.unpack(text(data.path), targetsOf(data.wanted), { report, signal }),
      ),
    "archives/pack": ({ data, response, gone: signal }) => {
      // The entries are converted before `withProgress` is called, so one without a name or source
      // fails the request before packing starts. Only an exact true turns compression on.
      const packed = records(data.packed).map(({ name, from, compress }) => ({
        name: text(name),
        from: text(from),
        compress: compress === true,
      }));
      return withProgress(response, (report) => archives.pack(packed, text(data.to), { report, signal }));
    },

    ...cipherServices(paths),

    "folders/browse": ({ data }) => browse(data.path === undefined ? homeFolder() : text(data.path)),
    "folders/scan": ({ data, gone }) =>
      scanForBooks(paths, new Set(texts(data.extensions)), Number(data.leastSize), gone),
    "folders/pick": ({ data }) => paths.addPickedFolder(text(data.path)),
    "folders/cloud": () => paths.allowCloud(cloudFolder()),

    "speech/voices": () => speech.voices(),
    "speech/synthesize": ({ data, gone }) => {
      // The fields are gathered in three steps, but reach `synthesize` as one flat object.
      const voice = { voiceId: text(data.voiceId), language: text(data.language) };
      const manner = { rate: Number(data.rate), pitch: Number(data.pitch) };
      return speech.synthesize(
        { text: text(data.text), ...voice, ...manner },
        paths.forChange(text(data.to)),
        gone,
      );
    },

    "store/item": ({ data }) => store.readItem(text(data.name)),
    "store/entries": ({ data }) => store.readEntries(text(data.name), Number(data.after)),
    "store/entry": ({ data }) => store.readEntry(text(data.name), text(data.key)),
    "store/statements": ({ data }) => store.statements(text(data.table)),
    "secure/get": ({ data }) => secure.get(text(data.name)),
    "secure/set": ({ data }) => secure.set(text(data.name), data.value === null ? null : text(data.value)),

    "http/request": async ({ data, request: incoming, response, gone }) => {
      const head = requestHead(data);
      // The description of the request comes in `data`, its body as the body of the incoming
      // request. That is read into memory completely before anything is sent.
      const body = await readAll(incoming);
      // An empty body is passed as null, so that a request such as GET goes out without one.
      const answered = await outside.request(head, body.length > 0 ? new Uint8Array(body) : null, gone);
      await streamReply(response, answered.head, answered.body);
    },
    "http/download": ({ data, response, gone }) => {
      // Resolved before `withProgress` is called, so that a missing target fails the service
      // itself and not the work within it.
      const path = paths.forChange(text(data.to));
      return withProgress(response, (report) => outside.download(requestHead(data), path, report, gone));
    },
    "http/upload": async ({ data, response, gone }) => {
      const answered = await sendFile(data, gone);
      // The response is free for the server's answer here, since no progress is reported through
      // it.
      await streamReply(response, answered.head, answered.body);
    },
    "http/uploadWithProgress": ({ data, response, gone }) =>
      withProgress(response, async (report) => {
        const { head, body } = await sendFile(data, gone, report);
        // The response already carries the progress, so the server's answer is collected and
        // returned as text with its head. `refuseFlood` is given the length read so far and can
        // stop the reading by throwing. An answer without a body gives an empty text.
        return { ...head, text: body ? String(await readAll(body, refuseFlood)) : "" };
      }),

    ...remoteServices(parts.remote),

    "server/start": ({ data }) =>
      localServer.start({
        root: paths.forRead(text(data.root)),
        appOrigin: parts.appOrigin(),
      }),
    "server/lend": ({ data }) => localServer.lend(paths.forRead(text(data.path))),
    // The response stays open as long as the server runs, so that closing the window also closes the port.
    "server/transfers": async ({ data, response, gone }) => {
      const options = {
        root: paths.forWrite(text(data.root)),
        port: Number(data.port),
        code: text(data.code),
        extensions: texts(data.extensions),
      };
      // The address is known only once the server runs. It goes into a header because the body
      // stays open until the end.
      response.setHeader("x-veldo-address", await serveTransfers(options, gone));
      // Node would otherwise hold the headers back until the body is written or ended, and the
      // page would not learn the address.
      response.flushHeaders();
      // If the page left while the server was starting, the abort event has already passed and
      // waiting for it would never end.
      if (!gone.aborted) await once(gone, "abort");
    },
    "server/stop": () => localServer.stop(),
  };
}

export function systemFacts(): SystemFacts {
  const names: Partial<Record<NodeJS.Platform, string>> = {
    darwin: "macOS",
    win32: "Windows",
    linux: "Linux",
  };
  // A platform without an entry keeps Node's own name, such as "freebsd".
  return { os: names[platform()] ?? platform(), osVersion: release(), deviceName: hostname() };
}

/**
 * Method and URL are required. A missing timeout becomes 0, and redirects are followed unless the
 * value is exactly false.
 */
function requestHead(data: Record<string, unknown>): HttpRequestHead {
  const headers: Record<string, string> = {};
  // Header values may come as numbers: 5 becomes "5". Without `headers` the loop has nothing to
  // do.
  for (const [name, value] of Object.entries(data.headers ?? {})) headers[name] = String(value);
  return {
    method: text(data.method),
    url: text(data.url),
    headers,
    timeout: Number(data.timeout ?? 0),
    followRedirects: data.followRedirects !== false,
  };
}

/**
 * Reads a stream into memory. `check` gets the running total, not the size of one chunk: chunks of
 * 600 and 500 bytes give 600, then 1100.
 */
async function readAll(stream: NodeJS.ReadableStream, check?: (length: number) => void): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let length = 0;
  for await (const chunk of stream) {
    length += chunk.length;
    // Called before the chunk is kept. If it throws, the loop ends and Node destroys the stream.
    check?.(length);
    chunks.push(Buffer.from(chunk));
  }
  return Buffer.concat(chunks);
}

/**
 * Anything but an array counts as an empty list. The elements are not checked here; their fields
 * are, where `text` reads them.
 */
const records = (value: unknown): Record<string, unknown>[] => (Array.isArray(value) ? value : []);

/**
 * Maps each name to its target. If a name occurs twice, the later target replaces the earlier one.
 */
const targetsOf = (wanted: unknown) => new Map(records(wanted).map(({ name, to }) => [text(name), text(to)]));

/**
 * A missing list becomes an empty one, while an element that is not a string fails the request. A
 * scan without extensions therefore finds nothing.
 */
const texts = (value: unknown): string[] => (Array.isArray(value) ? value.map(text) : []);

/**
 * Refuses instead of converting, since `String(undefined)` would turn a missing path into one
 * named "undefined". Empty texts pass. Fields read with `Number` have no such check: a missing one
 * becomes NaN unless a default is given.
 */
function text(value: unknown): string {
  if (typeof value !== "string") throw new HostFailure("other", "A text is missing in this request");
  return value;
}
