/*
 * Checks the encoding of dictionary links; encodeURIComponent would throw on the lone surrogate if
 * it were not replaced first.
 */
import { expect, test } from "vitest";
import { DictPluginList, outsideAppLink } from "./outsideApps";

test("a selection is encoded into the link, also when it was cut through a character", () => {
  const eudict = DictPluginList[0] ?? {};

  expect(outsideAppLink(eudict, "café au lait")).toBe("eudic://peek/caf%C3%A9%20au%20lait");
  expect(outsideAppLink(eudict, "a\ud83d")).toBe("eudic://peek/a%EF%BF%BD");
});
