// Constants of MEGA's API.

/** For accounts of version 2, whose keys come from PBKDF2 with HMAC-SHA-512. */
export const megaIterations = 100_000;

/**
 * Made by `signIn`. The id is already Base64 text, as the request's address needs it, while the
 * master key stays as 16 raw bytes for decrypting the keys of nodes.
 */
export interface MegaSession {
  sessionId: string;
  masterKey: Uint8Array;
}

/** Lets a second client for the same account sign in without a new login. */
export const megaSessions = new Map<string, MegaSession>();

/**
 * Wording only. What a code leads to, such as a retry or a new sign-in, is decided in
 * megaChannel.ts by the number, so a text can change without effect on that.
 */
const errorTexts = new Map([
  [-1, "EINTERNAL (-1): An internal error has occurred."],
  [-2, "EARGS (-2): Invalid arguments."],
  [-3, "EAGAIN (-3): A temporary congestion or server malfunction."],
  [-4, "ERATELIMIT (-4): Rate limit exceeded."],
  [-5, "EFAILED (-5): The upload failed."],
  [-6, "ETOOMANY (-6): Too many concurrent IP addresses."],
  [-7, "ERANGE (-7): The upload file packet is out of range."],
  [-8, "EEXPIRED (-8): The upload target URL has expired."],
  [-9, "ENOENT (-9): Object not found. Wrong password?"],
  [-10, "ECIRCULAR (-10): Circular linkage attempted."],
  [-11, "EACCESS (-11): Access violation."],
  [-12, "EEXIST (-12): Trying to create an object that already exists."],
  [-13, "EINCOMPLETE (-13): Trying to access an incomplete resource."],
  [-14, "EKEY (-14): A decryption operation failed."],
  [-15, "ESID (-15): Invalid or expired user session, please relogin."],
  [-16, "EBLOCKED (-16): User blocked."],
  [-17, "EOVERQUOTA (-17): Request over quota."],
  [-18, "ETEMPUNAVAIL (-18): Resource temporarily not available."],
  [-19, "ETOOMANYCONNECTIONS (-19)"],
  [-26, "EMFAREQUIRED (-26): Multi-Factor Authentication required."],
]);

/**
 * Codes without an entry still get a text that names them: -20 gives "MEGA error -20".
 */
export function megaErrorText(code: number): string {
  return errorTexts.get(code) ?? `MEGA error ${code}`;
}
