// Detects the type of a picture by its first bytes, since files often name none or a wrong one.

export function pictureType(bytes: Uint8Array): string {
  const head = new TextDecoder("latin1").decode(bytes.subarray(0, 512));
  if (head.startsWith("PNG", 1)) return "image/png";
  if (head.startsWith("\xff\xd8")) return "image/jpeg";
  if (head.startsWith("GIF8")) return "image/gif";
  if (head.startsWith("RIFF") && head.startsWith("WEBP", 8)) return "image/webp";
  if (head.startsWith("BM")) return "image/bmp";
  if (/^ftyp(avif|avis)/.test(head.slice(4))) return "image/avif";
  if (/<svg[\s>]|<!DOCTYPE svg/i.test(head)) return "image/svg+xml";
  return "";
}
