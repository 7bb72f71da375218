import type { ArtRecord } from "../office/officeArt";
import type { Color, Fill } from "../slides/slide";
import type { Format } from "./formats";
import type { Maybe } from "./records";

/** What holds for all that is drawn on one slide. */
export interface Setting {
  /** Background, text, shadow, title, fill, accent, link, and link that was followed. */
  scheme: Color[];
  fonts: string[];
  background?: Fill;
  /** The master's formats for a kind of text and a level, the nearest first. */
  formatsFor(kind: number, level: number): Format[];
  /** The records of each text that stands in the outline and not in its shape. */
  outline: ArtRecord[][];
  /** What fields show, by the type of their record. */
  fields: Map<number, string>;
  /** Where an action leads. */
  hrefOf(action: Maybe): string | undefined;
}
