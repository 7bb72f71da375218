import { md5 } from "@noble/hashes/legacy.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";

/** The cache key of a spoken text, derived from text, speed and voice. */
export function getTTSAudioKey(
  text: string,
  speed?: number | string,
  voice?: { voiceIdentifier?: string; voiceName?: string } | null,
): string {
  const clip = {
    text,
    speed,
    voiceIdentifier: voice?.voiceIdentifier || "",
    voiceName: voice?.voiceName || "",
  };
  return bytesToHex(md5(utf8ToBytes(JSON.stringify(clip))));
}
