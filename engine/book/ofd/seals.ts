// The red seals on signed pages. Their pictures are inside the signatures, which are not verified.

import type { Box } from "../paged/elements";
import { attribute, child, children, descendants, textOf } from "../paged/xml";
import { pictureType } from "../pictureType";
import { isZip } from "../zip";
import { boxIn, locate, type Page } from "./document";

export interface Seal {
  box: Box;
  /** The part of the seal that is on this page, relative to the seal's corner. */
  part?: Box;
  /** A picture, or an OFD file with one page. */
  bytes: Uint8Array;
  path: string;
}

export async function sealsOn({ document, id }: Page): Promise<Seal[]> {
  const list = await document.list(textOf(child(document.body, "Signatures")));
  const seals: Seal[] = [];
  for (const entry of children(list.root, "Signature")) {
    const signature = await document.read(attribute(entry, "BaseLoc"), list.path);
    for (const stamp of descendants(signature.root, "StampAnnot")) {
      if (attribute(stamp, "PageRef") !== id) continue;
      const source =
        child(signature.root, "SignedInfo", "Seal", "BaseLoc") ?? child(signature.root, "SignedValue");
      const path = locate(document.archive, signature.path, textOf(source));
      const bytes = pictureIn((await document.archive.read(path)) ?? new Uint8Array());
      const clip = attribute(stamp, "Clip");
      if (bytes)
        seals.push({
          box: boxIn(attribute(stamp, "Boundary")),
          part: clip ? boxIn(clip) : undefined,
          bytes,
          path,
        });
    }
  }
  return seals;
}

/** Versions of the standard nest the picture differently, but it is always a long octet string in the ASN.1 data. */
function pictureIn(signed: Uint8Array): Uint8Array | undefined {
  for (let at = signed.indexOf(4); at >= 0; at = signed.indexOf(4, at + 1)) {
    const digits = (signed[at + 1] ?? 0) - 0x80;
    if (digits < 1 || digits > 3) continue;
    const start = at + 2 + digits;
    const length = signed.subarray(at + 2, start).reduce((value, byte) => value * 256 + byte, 0);
    const content = signed.subarray(start, start + length);
    if (content.length === length && (isZip(content) || pictureType(content.subarray(0, 16)))) return content;
  }
  return undefined;
}
