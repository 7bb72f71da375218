// What the account server answers to everything, and the answers that the app makes itself when it gets none.

import * as v from "valibot";

/**
 * 200 success; 400 wrong input; 401 the session is over; 402 the access token has expired; 503 no answer, or none from
 * the service behind the server; 10007 the app is too old; 20006 a streamed answer failed; 20009 the day's quota is
 * used up; 20010 too many devices.
 */
export interface ServerReply<Data = unknown> {
  code: number;
  /** A message for the user, in English. */
  msg: string;
  /** For a message with placeholders: its text key and the values. */
  wording?: { text: string; values: Record<string, string | number> };
  /** Validated against the operation's schema. */
  data?: Data | null;
  /** Only in replies that this device has created itself, such as after a network error. */
  message?: string;
}

export type Shape<Data> = v.GenericSchema<unknown, Data>;

export const envelope = v.object({
  code: v.number(),
  msg: v.nullish(v.string(), ""),
  wording: v.optional(
    v.object({ text: v.string(), values: v.record(v.string(), v.union([v.string(), v.number()])) }),
  ),
  data: v.optional(v.unknown()),
});

export const networkFailure = (): ServerReply<never> => ({
  code: 503,
  message: "network error",
  data: null,
  msg: "Network error, please try again later. 网络错误，请稍后再试。",
});

export function otherFailure(text: string): ServerReply<never> {
  const msg = text || "Unknown error";
  return { code: 500, message: msg, msg, data: null };
}

/** Turns a success whose data do not match the schema into a failure. */
export function withShape<Data>(reply: ServerReply, shape: Shape<Data>): ServerReply<Data> {
  const read = v.safeParse(shape, reply.data);
  if (read.success) return { ...reply, data: read.output };
  return reply.code === 200 ? otherFailure("The server's reply cannot be read") : { ...reply, data: null };
}
