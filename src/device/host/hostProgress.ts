// Reads the response of a long operation of the host: lines of JSON with its progress, and the result as the last one.

import { DeviceError } from "../deviceError";
import type { Failure, TransferProgress } from "./hostProtocol";

export async function followProgress<Result>(
  reply: Response,
  onProgress?: (progress: TransferProgress) => void,
): Promise<Result> {
  let result: Result | undefined;
  for await (const line of linesOf(reply)) {
    const part: { progress?: TransferProgress; result?: Result; failure?: Failure } = JSON.parse(line);
    if (part.progress) onProgress?.(part.progress);
    if (part.failure) throw new DeviceError(part.failure);
    result = part.result ?? result;
  }
  if (!result) throw new DeviceError({ code: "unreachable", message: "The connection ended early" });
  return result;
}

async function* linesOf(reply: Response): AsyncGenerator<string> {
  const reader = reply.body?.pipeThrough(new TextDecoderStream()).getReader();
  let rest = "";
  try {
    while (reader) {
      const { done, value } = await reader.read();
      if (done) break;
      const lines = (rest + value).split("\n");
      rest = lines.pop() ?? "";
      yield* lines;
    }
    if (rest) yield rest;
  } finally {
    // Whoever follows may have had enough. The host then ends the work.
    await reader?.cancel().catch(() => {});
  }
}
