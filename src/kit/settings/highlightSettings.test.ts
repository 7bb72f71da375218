/*
 * Checks the default, the stored text and the generated CSS of highlight styles.
 */
import { expect, test } from "vitest";
import { ConfigService } from "./configService";
import {
  buildSearchHighlightStyle,
  getNoteHighlightValue,
  saveNoteHighlightValue,
} from "./highlightSettings";

test("an unset or empty style falls back to the default, a chosen one is stored as text", () => {
  // An empty text counts as unset, so reading gives the default "background-#FEF3CD", split into
  // type and colour.
  ConfigService.setReaderConfig("noteHighlight", "");
  expect(getNoteHighlightValue()).toEqual({ styleType: "background", color: "#FEF3CD" });

  saveNoteHighlightValue({ styleType: "wavy", color: "#60A5FA" });
  expect(ConfigService.getReaderConfig("noteHighlight")).toBe("wavy-#60A5FA");

  ConfigService.setReaderConfig("searchHighlight", "underline-#FF0000");
  // Passing `false` for `isVertical` bypasses the text orientation setting.
  expect(buildSearchHighlightStyle(true, false)).toBe("border-bottom: 2px solid #FF0000;");
});
