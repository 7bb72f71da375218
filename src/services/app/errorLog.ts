// Writes everything that is passed to `console.error` to a log file as well, which the user can share. Passwords,
// tokens and keys are masked.

import { documentDirectory, files } from "@/device/storage/files";
import { maskMember, maskSecrets } from "@/kit/util/maskSecrets";
import { createQueue } from "@/kit/util/serialQueue";

const logFile = files.join(documentDirectory, "error.txt");
const MAX_LOG_SIZE = 1_048_576;

const inTurn = createQueue();

/** Wraps `console.error` so that it also writes to the log file. */
export function installErrorLog(): void {
  const writeBefore = console.error;
  console.error = (...values: unknown[]) => {
    writeBefore(...values);
    if (values.length === 0) return;
    const entry = entryOf(values);
    // Writes are queued, because concurrent ones would overwrite each other.
    inTurn(() => writeEntry(entry)).catch((failure) => writeBefore("Failed to write to log file:", failure));
  };
}

/** Resolves when everything logged so far has been written to the file. */
export const errorsWritten = (): Promise<void> => inTurn(() => {});

async function writeEntry(entry: string): Promise<void> {
  const { exists, size } = await files.info(logFile);
  if (exists && size > MAX_LOG_SIZE) await files.write(logFile, entry);
  else await files.append(logFile, entry);
}

function entryOf(values: readonly unknown[]): string {
  return `[${new Date().toLocaleString()}] ERROR: ${values.map((value) => maskSecrets(textOf(value))).join(" ")}\n`;
}

function textOf(value: unknown): string {
  if (value instanceof Error) return `${value.name}: ${value.message}`;
  if (typeof value !== "object" || value === null) return String(value);
  try {
    return JSON.stringify(value, maskMember, 2) ?? String(value);
  } catch {
    return String(value);
  }
}
