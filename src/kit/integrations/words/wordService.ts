// What a vocabulary service is to the export of words.

import type { SwitchKey } from "@/kit/settings/readerSettings";
import { Refusal } from "@/kit/util/refusal";
import type { ServiceLink, ServiceReply } from "../serviceLink";
import type { ServiceRecord } from "../serviceRecords";

export interface LookedUpWord {
  word: string;
  sentence?: string;
  bookName?: string;
  chapter?: string;
  /** The dictionary's entry, as HTML. */
  definition?: string;
}

/** Keeps an id in the service's record until the user saves its form again. */
export type Remember = (field: string, id: string) => Promise<void>;

export interface WordService {
  name: string;
  mode: SwitchKey;
  recordKey: string;
  /** What the record lacks, for the log; nothing when it will do. */
  lack: (record: ServiceRecord) => string | undefined;
  /** False, or a rejection, when the word has not arrived. */
  send: (word: LookedUpWord, record: ServiceRecord, remember: Remember) => Promise<boolean>;
  /** Rejects when the service does not take the record's key. Changes nothing there. */
  check: (record: ServiceRecord) => Promise<void>;
}

/** The body of a good reply; any other fails with its status and body. */
export async function bodyOf(call: Promise<ServiceReply>): Promise<unknown> {
  const { isGood, status, body } = await call;
  if (isGood) return body;
  throw new Refusal(`${status} ${JSON.stringify(body)}`, status);
}

/** For `catch`: writes a line and passes the failure on. */
export const logged =
  (link: ServiceLink, line: string) =>
  (error: unknown): never => {
    link.log(line, error);
    throw error;
  };
