// The content of a slide, independent of the file format. Lengths are in pixels, angles in degrees clockwise, and all
// inherited properties are resolved.

import type { Size } from "../../view/imageSize";
import type { Box } from "../paged/elements";

/** Red, green and blue from 0 to 255, and opacity from 0 to 1. */
export type Color = [number, number, number, number];

export interface PictureFill {
  kind: "picture";
  /** The format's own identifier for the picture. */
  source: string;
  /** The fractions that are cropped on the left, top, right and bottom. */
  crop?: number[];
  /** The picture is tiled, scaled by this factor. */
  tileScale?: number;
  opacity?: number;
  /** A duotone effect: the colours that replace black and white. */
  tones?: [Color, Color];
  seeThrough?: Color;
}

export type Fill =
  | { kind: "none" }
  | { kind: "solid"; color: Color }
  /** Linear with an angle, or radial with a centre given in fractions of the shape's size. */
  | { kind: "gradient"; stops: { at: number; color: Color }[]; angle: number; middle?: [number, number] }
  | PictureFill;

export interface Line {
  color: Color;
  width: number;
  /** The name of a dash pattern, such as "lgDashDot". */
  dash?: string;
  isRound?: boolean;
  /** Types of the line ends, such as "triangle". */
  head?: string;
  tail?: string;
}

export interface Frame extends Box {
  rotation?: number;
  flipX?: boolean;
  flipY?: boolean;
}

export interface Outline {
  /** `shade` is "none" for a path without fill, or a variant of the fill, such as "darken". */
  paths: { d: string; shade?: string; isUnstroked?: boolean }[];
  textBox?: Box;
}

export interface Run {
  /** "\n" is a line break. */
  text: string;
  size: number;
  color: Color;
  font: string;
  isBold?: boolean;
  isItalic?: boolean;
  isUnderlined?: boolean;
  isStruck?: boolean;
  caps?: string;
  /** Superscript, as a fraction of the font size. */
  raise?: number;
  spacing?: number;
  highlight?: Color;
  href?: string;
}

export interface Bullet {
  /** A bullet character, or the name of a numbering format, such as "arabicPeriod". */
  mark: string;
  /** Only for numbered lists. */
  startAt?: number;
  font?: string;
  color?: Color;
  scale?: number;
}

/** A multiple of the line height, or a length. */
export type Spacing = { lines: number } | { length: number };

export interface Paragraph {
  /** At least one, since an empty paragraph has a height as well. */
  runs: Run[];
  level?: number;
  align?: string;
  isRtl?: boolean;
  margin?: number;
  indent?: number;
  lineSpacing?: Spacing;
  before?: Spacing;
  after?: Spacing;
  bullet?: Bullet;
}

export interface TextBody {
  paragraphs: Paragraph[];
  /** Left, top, right, bottom. */
  insets: number[];
  anchor: "top" | "middle" | "bottom";
  /** The text block is centred horizontally, whatever the alignment of its lines. */
  isCentred?: boolean;
  isUnwrapped?: boolean;
  /** Vertical text; "upright" keeps East Asian characters upright. */
  flow?: "down" | "up" | "upright";
  rotation?: number;
  columns?: number;
}

export interface Shape {
  frame: Frame;
  /** By default, a rectangle. */
  outline?: (size: Size) => Outline;
  fill?: Fill;
  line?: Line;
  shadow?: { color: Color; x: number; y: number; blur: number };
  text?: TextBody;
  href?: string;
}

export interface Cell {
  text: TextBody;
  fill?: Fill;
  /** Left, top, right, bottom. */
  borders: (Line | undefined)[];
  columnSpan?: number;
  rowSpan?: number;
}

export interface Table {
  frame: Frame;
  columns: number[];
  rows: { height: number; cells: Cell[] }[];
  isRtl?: boolean;
}

export type Item = Shape | Table;

export const black: Color = [0, 0, 0, 1];
export const white: Color = [255, 255, 255, 1];
export const noFill: Fill = { kind: "none" };
export const solid = (color: Color): Fill => ({ kind: "solid", color });

export const pixelsOfEmu = (emu: number) => emu / 9525;
export const pixelsOfPoints = (points: number) => (points * 4) / 3;

export function mixed(from: Color, to: Color, share: number): Color {
  const part = (i: 0 | 1 | 2 | 3) => from[i] + (to[i] - from[i]) * share;
  return [part(0), part(1), part(2), part(3)];
}

export const cssColor = ([red, green, blue, alpha]: Color) =>
  `rgba(${[red, green, blue].map(Math.round)},${alpha.toFixed(2)})`;

/** Whether a frame is rotated so far that its width is vertical. */
export const isOnItsSide = (rotation = 0) => Math.abs(Math.round(rotation / 90)) % 2 === 1;

/** Converts the items of a group to the coordinates of its parent. `inner` is the group's own coordinate space. */
export function outOfGroup(items: Item[], group: Frame, inner: Box): Item[] {
  const [across, down] = [group.width / inner.width, group.height / inner.height].map((scale) =>
    Number.isFinite(scale) ? scale : 1,
  );
  const { flipX = false, flipY = false, rotation = 0 } = group;
  const toOuter = new DOMMatrix()
    .translate(group.x + group.width / 2, group.y + group.height / 2)
    .rotate(rotation)
    .scale(flipX ? -1 : 1, flipY ? -1 : 1)
    .scale(across, down)
    .translate(-inner.x - inner.width / 2, -inner.y - inner.height / 2);
  return items.map((item) => {
    const own = item.frame;
    const [wider = 1, higher = 1] = isOnItsSide(own.rotation) ? [down, across] : [across, down];
    const [width, height] = [own.width * wider, own.height * higher];
    const middle = toOuter.transformPoint({ x: own.x + own.width / 2, y: own.y + own.height / 2 });
    const frame = {
      x: middle.x - width / 2,
      y: middle.y - height / 2,
      width,
      height,
      rotation: rotation + (own.rotation ?? 0) * (flipX === flipY ? 1 : -1),
      flipX: flipX !== Boolean(own.flipX),
      flipY: flipY !== Boolean(own.flipY),
    };
    return { ...item, frame };
  });
}
