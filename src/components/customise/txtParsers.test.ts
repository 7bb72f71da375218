/*
 * Takes saveParser through two additions, a refused rename, an edit under the same name and a real
 * rename.
 */
import { expect, it } from "vitest";
import { useManagerStore } from "@/stores/managerStore";
import { regexOfParser, saveParser } from "./txtParsers";

it("rejects duplicate names, and moves a parser only if it is renamed", () => {
  const listed = () =>
    useManagerStore.getState().txtParserList.map((name) => `${name} ${regexOfParser(name)}`);
  saveParser({ name: " Acts ", regex: "^Act" });
  saveParser({ name: "Songs", regex: "^Song" });
  // The refusal must come before the old parser is deleted; the list compared below would
  // otherwise lack "Acts ^ACT".
  expect(saveParser({ name: "Songs", oldName: "Acts", regex: "x" })).toBe("Parser name already exists");
  saveParser({ name: "Acts", oldName: "Acts", regex: "^ACT" });
  expect(listed()).toEqual(["Songs ^Song", "Acts ^ACT"]);
  saveParser({ name: "Scenes", oldName: "Acts", regex: "^ACT" });
  expect([listed(), regexOfParser("Acts")]).toEqual([["Scenes ^ACT", "Songs ^Song"], ""]);
});
