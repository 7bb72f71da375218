// HTTP for the drives' clients: a status outside 200 to 299 is thrown as an error that says what went wrong, every
// request has a time limit, and after "too many requests" the request is repeated later. Errors never quote addresses
// or headers, which hold tokens.

import { DeviceError } from "@/device/deviceError";
import {
  type HttpReply,
  type HttpRequest,
  request,
  type UploadRequest,
  uploadFile,
} from "@/device/network/http";
import { files } from "@/device/storage/files";
import { parseHttpTime } from "../util/httpTime";
import { maskSecrets } from "../util/maskSecrets";
import { type DownloadTarget, DriveError, type DriveTrouble } from "./driveClient";

/** Milliseconds without any data after which a request is given up. */
const SILENCE = 60_000;
/** Bytes per millisecond. Uploads report no progress, so their time limit follows from their size. */
const SLOWEST_UPLOAD = 10;
/** After "too many requests", when the server does not say how long to wait. */
const PAUSES = [2_000, 4_000, 8_000, 16_000];
/** If the server asks for a longer pause, the request fails instead. */
const LONGEST_PAUSE = 120_000;

interface Expected {
  /** Statuses outside 200 to 299 that are not thrown as errors. */
  accept?: readonly number[] | "any";
  /** Recognises "too many requests" in the body, for services whose status does not tell it. */
  busyWords?: RegExp;
}

export interface DriveRequest extends Omit<HttpRequest, "signal">, Expected {}

export interface DriveReply {
  status: number;
  statusText: string;
  /** By name, in lower case. */
  headers: Record<string, string>;
  bytes: Uint8Array;
  text: () => string;
  /** Throws when the body is no JSON. */
  json: () => unknown;
}

export class DriveHttp {
  constructor(
    private readonly patience = 1,
    /** Tests redirect a service's address to their own server. */
    private readonly reroute = (url: string) => url,
    /** Multiplies the pauses; tests set it to 0. */
    private readonly pace = 1,
  ) {}

  /** The whole reply is in memory: not for books. */
  send({ accept, busyWords, url, timeout = 0, ...rest }: DriveRequest): Promise<DriveReply> {
    const size = rest.body instanceof Uint8Array ? rest.body.length : 0;
    return this.within(SILENCE + size / SLOWEST_UPLOAD, async (signal, isAlive) => {
      const wanted = { ...rest, url: this.reroute(url), timeout: timeout * this.patience, signal };
      const reply = await request(wanted);
      isAlive();
      return read(reply, { accept, busyWords });
    });
  }

  /** Sends a file or a byte range of it without holding it in memory. PUT unless another method is given. */
  async upload(from: string, wanted: Omit<UploadRequest, "signal"> & Expected): Promise<DriveReply> {
    const { accept, busyWords, url, ...rest } = wanted;
    const size = rest.range?.length ?? (await files.info(from)).size;
    return this.within(SILENCE + size / SLOWEST_UPLOAD, async (signal) =>
      read(await uploadFile(from, { ...rest, url: this.reroute(url), signal }), { accept, busyWords }),
    );
  }

  /** Fetches an address into a file, without holding it in memory. */
  download(
    { url, accept, ...rest }: Pick<DriveRequest, "url" | "method" | "headers" | "accept">,
    target: DownloadTarget,
  ): Promise<{ status: number; headers: Record<string, string> }> {
    return this.within(SILENCE, async (signal, isAlive) => {
      const head = await files.download(this.reroute(url), target.path, {
        ...rest,
        signal,
        onProgress: ({ done }) => {
          isAlive();
          target.onProgress(done);
        },
      });
      refuseBusy(head);
      if (!isAnswer(head.status, accept)) throw statusError(head.status);
      return head;
    });
  }

  /** Repeats a request after "too many requests", with growing pauses. */
  private async within<Result>(time: number, work: Work<Result>): Promise<Result> {
    for (const pause of PAUSES) {
      try {
        return await this.attempt(time, work);
      } catch (error) {
        const wait = error instanceof BusyError ? (error.pause ?? pause) : Number.POSITIVE_INFINITY;
        if (wait > LONGEST_PAUSE) throw error;
        await new Promise((resolve) => setTimeout(resolve, wait * this.pace));
      }
    }
    return this.attempt(time, work);
  }

  private async attempt<Result>(time: number, work: Work<Result>): Promise<Result> {
    const late = new AbortController();
    let timer: ReturnType<typeof setTimeout> | undefined;
    const isAlive = () => {
      clearTimeout(timer);
      timer = setTimeout(() => late.abort(), Math.min(time * this.patience, 2 ** 31 - 1));
    };
    isAlive();
    try {
      return await work(late.signal, isAlive);
    } catch (error) {
      throw late.signal.aborted ? new DriveError("unreachable", "The server did not answer in time") : error;
    } finally {
      clearTimeout(timer);
    }
  }
}

type Work<Result> = (signal: AbortSignal, isAlive: () => void) => Promise<Result>;

class BusyError extends DriveError {
  constructor(
    status: number,
    /** Milliseconds, when the server has said how long. */
    readonly pause?: number,
  ) {
    super("busy", `status ${status}: too many requests`);
  }
}

/** Status 503 means "too many requests" only with a Retry-After header; otherwise the server is down. */
function refuseBusy({ status, headers }: Pick<HttpReply, "status" | "headers">, isSaid = false): void {
  const after = headers["retry-after"] ?? "";
  const pause = /^\d+$/.test(after) ? Number(after) * 1_000 : Math.max(parseHttpTime(after) - Date.now(), 0);
  const isTold = !Number.isNaN(pause);
  if (isSaid || status === 429 || (status === 503 && isTold))
    throw new BusyError(status, isTold ? pause : undefined);
}

const troubles: Record<number, DriveTrouble> = {
  401: "refused",
  403: "refused",
  404: "missing",
  507: "full",
};

export function statusError(status: number, body = ""): DriveError {
  return new DriveError(
    troubles[status] ?? "other",
    `status ${status} ${maskSecrets(body).slice(0, 300)}`.trim(),
  );
}

const isAnswer = (status: number, accept: DriveRequest["accept"]) =>
  (status >= 200 && status < 300) || accept === "any" || accept?.includes(status);

async function read(reply: HttpReply, { accept, busyWords }: Expected): Promise<DriveReply> {
  const { status, statusText, headers } = reply;
  const bytes = await reply.bytes().catch((error) => {
    if (error instanceof DeviceError && error.code === "tooLarge") throw error;
    throw new DriveError("unreachable", "The connection ended early");
  });
  const text = () => new TextDecoder().decode(bytes);
  refuseBusy(reply, busyWords?.test(text()));
  if (!isAnswer(status, accept)) throw statusError(status, text());
  return { status, statusText, headers, bytes, text, json: () => JSON.parse(text()) };
}
