/** Somebody has answered a request, and it is a no. The message holds their own words: for the log, not for the user. */
export class Refusal extends Error {
  constructor(
    message: string,
    /** The HTTP status, or the code that a service puts into a good reply. */
    readonly status: number | string,
  ) {
    super(message);
  }
}
