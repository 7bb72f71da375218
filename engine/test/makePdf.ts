// Small PDF files, and large ones of few kinds of things.

import { createHash } from "node:crypto";

/**
 * Positions and sizes are in the units of the page, counted from its left and upper edge;
 * `makePdf` turns the heights over, as the format counts from the bottom.
 */
export interface PdfText {
  text: string;
  x: number;
  /** Of its line, from the top. */
  y: number;
  size?: number;
}

export interface PdfPage {
  texts?: PdfText[];
  size?: [width: number, height: number];
  /** Edge of a square picture behind the text, stored with a byte a dot. */
  picture?: number;
  /** The picture's left and lower edge, width and height, unless it fills the page. */
  pictureBox?: [x: number, y: number, width: number, height: number];
  /** From 0 to 255. */
  pictureGrey?: number;
  /** A photo cut to a disc, from dark at its upper edge to light. */
  isPictureRound?: boolean;
  /** Turns the picture about its left lower corner by 37 degrees. */
  isPictureTilted?: boolean;
  /** Areas 100 wide and 20 high; `action` is written into the file as it is. `height` is the target's, from the bottom. */
  links?: { x: number; y: number; page?: number; height?: number; action?: string }[];
}

export interface PdfContent {
  pages: PdfPage[];
  /** An entry without a height leads to the whole page. */
  outline?: [title: string, page: number, height?: number][];
  info?: Record<string, string>;
  password?: string;
  /** Further entries of the catalogue. */
  catalog?: string;
}

/** Lines below each other. */
export function linesAt(x: number, y: number, lines: string[], size = 12): PdfText[] {
  // A line is 1.2 times the size below the one before: with y 100 and size 12, the second is at
  // 114.4.
  return lines.map((text, i) => ({ text, x, y: y + i * size * 1.2, size }));
}

/**
 * Objects are first collected and then written in one pass, which notes the offset of each for the
 * table at the end. An object's number is its position in `objects` plus one, so none may be
 * removed or moved.
 */
export function makePdf({ pages, outline = [], info = {}, password, catalog = "" }: PdfContent): Uint8Array {
  const lock = password === undefined ? undefined : lockWith(password);
  const objects: (string | Buffer)[][] = [];
  // `push` returns the new length, which is the number of the object just added.
  const add = (...parts: (string | Buffer)[]) => `${objects.push(parts)} 0 R`;
  // The key of a stream depends on its object number, so that number is worked out before `add`
  // gives it out. Encryption keeps the length, so `Length` holds for both forms.
  const stream = (entries: string, data: Buffer) =>
    add(
      `<<${entries}/Length ${data.length}>>stream\n`,
      lock?.encrypt(objects.length + 1, data) ?? data,
      "\nendstream",
    );
  // Takes a number for an object whose content comes later. Pages and their tree refer to each
  // other, so the numbers must exist before either is written.
  const reserve = () => objects.push([]);
  const [root, tree] = [reserve(), reserve()];
  const pageIds = pages.map(reserve);
  // Only a missing height means the whole page; 0 is a real height, the lower edge.
  const target = (page: number, height?: number) =>
    `/Dest[${pageIds[page]} 0 R${height === undefined ? "/Fit" : `/XYZ null ${height} null`}]`;
  const font = add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");

  // Without a given grey, neighbouring pages differ: page 0 has 160, page 59 has 219, and page 60
  // starts again at 160. The default box uses the width and height taken from `size` just before
  // it.
  for (const [
    i,
    {
      texts = [],
      size: [width, height] = [600, 800],
      picture,
      pictureBox: [left, lower, across, high] = [0, 0, width, height],
      pictureGrey = 160 + (i % 60),
      isPictureRound = false,
      isPictureTilted = false,
      links = [],
    },
  ] of pages.entries()) {
    const image =
      picture &&
      stream(
        `/Subtype/Image/Width ${picture}/Height ${picture}/ColorSpace/DeviceGray/BitsPerComponent 8`,
        isPictureRound ? discOf(picture) : Buffer.alloc(picture * picture, pictureGrey),
      );
    // The picture is drawn first so that it lies behind the text, and `q` and `Q` keep its
    // matrices from moving the text. The last matrix applies first: it scales the unit square,
    // then comes the turn, then the shift. 0.8 and 0.6 are a cosine and a sine, as their squares
    // add up to 1.
    const drawing = [
      image
        ? `q 1 0 0 1 ${left} ${lower} cm ${isPictureTilted ? "0.8 0.6 -0.6 0.8 0 0 cm " : ""}${across} 0 0 ${high} 0 0 cm /I Do Q`
        : "",
      ...texts.map(
        ({ text, x, y, size = 12 }) => `BT /F ${size} Tf ${x} ${height - y} Td ${literal(text)} Tj ET`,
      ),
    ];
    // `y` is the area's upper edge. On a page 800 high, 100 gives a rectangle from 680 to 700. An
    // action takes the place of a target; with neither, the link leads to the first page.
    const areas = links.map(
      ({ x, y, page, height: at, action }) =>
        `<</Subtype/Link/Border[0 0 0]/Rect[${x} ${height - y - 20} ${x + 100} ${height - y}]${action ? `/A<<${action}>>` : target(page ?? 0, at)}>>`,
    );
    const contents = stream("", Buffer.from(drawing.join("\n"), "latin1"));
    const resources = `<</Font<</F ${font}>>${image ? `/XObject<</I ${image}>>` : ""}>>`;
    objects[(pageIds[i] ?? 0) - 1] = [
      `<</Type/Page/Parent ${tree} 0 R/MediaBox[0 0 ${width} ${height}]/Resources${resources}/Contents ${contents}/Annots[${areas.join("")}]>>`,
    ];
  }
  // Entries name their successor before it exists, so nothing else may be added during the loop.
  // If the first is object 10, it points to 11.
  const firstEntry = objects.length + 1;
  for (const [i, [title, ...place]] of outline.entries()) {
    add(
      `<</Title${literal(title)}${target(...place)}${i + 1 < outline.length ? `/Next ${firstEntry + i + 1} 0 R` : ""}>>`,
    );
  }
  objects[root - 1] = [
    `<</Type/Catalog/Pages ${tree} 0 R${outline.length ? `/Outlines<</First ${firstEntry} 0 R>>` : ""}${catalog}>>`,
  ];
  objects[tree - 1] = [
    `<</Type/Pages/Count ${pages.length}/Kids[${pageIds.map((id) => `${id} 0 R`).join(" ")}]>>`,
  ];
  const told = add(
    `<<${Object.entries(info)
      .map(([name, value]) => `/${name}${literal(value)}`)
      .join("")}>>`,
  );

  const file: Buffer[] = [];
  let length = 0;
  // Latin-1 has one byte for each character, so `part.length` counts bytes for strings too. The
  // offsets depend on this.
  const write = (part: string | Buffer) => {
    file.push(typeof part === "string" ? Buffer.from(part, "latin1") : part);
    length += part.length;
  };
  write("%PDF-1.4\n");
  // The offset is taken before the object is written. Each line of the table must have exactly 20
  // bytes, which is why there is a space before the line break.
  const places = objects.map((parts, i) => {
    const place = `${String(length).padStart(10, "0")} 00000 n \n`;
    [`${i + 1} 0 obj\n`, ...parts, "\nendobj\n"].forEach(write);
    return place;
  });
  // The size includes entry 0, which is no object. In the text below, `length` is read before
  // `write` adds to it, so it is still the offset of `xref`.
  const trailer = `<</Size ${places.length + 1}/Root ${root} 0 R/Info ${told}${lock?.entries ?? ""}>>`;
  write(
    `xref\n0 ${places.length + 1}\n0000000000 65535 f \n${places.join("")}trailer${trailer}\nstartxref\n${length}\n%%EOF`,
  );
  return Buffer.concat(file);
}

function discOf(edge: number): Buffer {
  // Outside the disc the picture is white. Inside, the grey grows with y from 0 to just under 200.
  const greyAt = (x: number, y: number) =>
    Math.hypot(x - edge / 2, y - edge / 2) < edge / 2 ? (200 * y) / edge : 255;
  return Buffer.from(Array.from({ length: edge * edge }, (_, i) => greyAt(i % edge, Math.floor(i / edge))));
}

/**
 * Puts a backslash before parentheses and backslashes, so `a(b` becomes `(a\(b)`.
 */
const literal = (text: string) => `(${text.replace(/[()\\]/g, "\\$&")})`;

/** The oldest of the format's protections, for the streams alone. */
function lockWith(password: string) {
  const md5 = (...parts: Buffer[]) => createHash("md5").update(Buffer.concat(parts)).digest();
  const padding = Buffer.from("28bf4e5e4e758a4164004e56fffa01082e2e00b6d0683e802f0ca9fe6453697a", "hex");
  // A password of six bytes is filled up with the first 26 of the padding; one over 32 is cut.
  const padded = Buffer.concat([Buffer.from(password), padding]).subarray(0, 32);
  const owner = Buffer.alloc(32, 1);
  // A reader derives the key from the same parts, so `entries` has to repeat them: the owner
  // bytes, the permissions -1 as four bytes of 255, and the file's id.
  const key = md5(padded, owner, Buffer.alloc(4, 255), Buffer.from("id")).subarray(0, 5);
  return {
    entries: `/ID[(id)(id)]/Encrypt<</Filter/Standard/V 1/R 2/P -1/O<${owner.toString("hex")}>/U<${rc4(key, padding).toString("hex")}>>>`,
    // Each object has its own key, from the low bytes of its number and a generation of 0. Two
    // bytes of the number are used, so it must be below 65536.
    encrypt: (id: number, data: Buffer) =>
      rc4(md5(key, Buffer.from([id, id >> 8, 0, 0, 0])).subarray(0, 10), data),
  };
}

function rc4(key: Buffer, data: Buffer): Buffer {
  const state = Buffer.from(Array.from({ length: 256 }, (_, i) => i));
  let j = 0;
  // Swaps two places of the state and returns the next byte of the key stream. While the key is
  // mixed in, that byte is ignored.
  const mix = (i: number, more: number) => {
    const own = state.readUInt8(i);
    j = (j + own + more) % 256;
    state[i] = state.readUInt8(j);
    state[j] = own;
    return state.readUInt8((state.readUInt8(i) + own) % 256);
  };
  for (let i = 0; i < 256; i++) mix(i, key.readUInt8(i % key.length));
  // The second phase starts again from 0 but keeps the mixed state.
  j = 0;
  return Buffer.from(data.map((byte, i) => byte ^ mix((i + 1) % 256, 0)));
}
