/**
 * A server has answered, but rejected the request. `message` is the server's own wording: write it to the log, but do
 * not show it to the user.
 */
export class Refusal extends Error {
  constructor(
    message: string,
    /** The HTTP status, or the error code in the body of a 200 reply. */
    readonly status: number | string,
  ) {
    super(message);
  }
}
