import type { ArtRecord } from "../office/officeArt";
import type { Color, Fill } from "../slides/slide";
import type { Format } from "./formats";
import type { Maybe } from "./records";

/** What all drawing on a slide depends on. */
export interface Setting {
  /** Background, text, shadow, title, fill, accent, link, and visited link. */
  scheme: Color[];
  fonts: string[];
  background?: Fill;
  /** The masters' formats for a text type and level, the nearest first. */
  formatsFor(kind: number, level: number): Format[];
  /** The records of texts that are stored in the outline instead of their shape. */
  outline: ArtRecord[][];
  /** The text of each field, by its record type. */
  fields: Map<number, string>;
  /** The target of an action. */
  hrefOf(action: Maybe): string | undefined;
}
