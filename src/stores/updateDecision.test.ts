/*
 * Runs `decideUpdate` as version 2.4.8 on a table of feeds and choices. A row states only the
 * choices that differ from an empty channel and no skipped version, and the record's presence is
 * compared instead of its content.
 */
import { expect, it } from "vitest";
import { decideUpdate } from "./updateDecision";

const offered = { isOffered: true, allowHotUpdate: false };
const upToDate = { isOffered: false, allowHotUpdate: true };

// In the row with `stable: "no"`, the skip is answered before the channel is derived, so the
// channel stays empty although a missing stable version counts as 1.0.0, which 2.4.8 exceeds.
it.each([
  [{ version: "2.5.0", stable_version: "2.5.0" }, {}, { ...offered, updateChannel: "" }],
  // Users of the stable version are not offered developer versions.
  [{ version: "2.9.0", stable_version: "2.4.8" }, {}, { ...upToDate, updateChannel: "" }],
  [
    { version: "2.9.0", stable_version: "2.4.8" },
    { updateChannel: "dev" },
    { ...offered, updateChannel: "dev" },
  ],
  // Users of a version newer than the stable one count as testers from then on.
  [{ version: "2.4.8", stable_version: "2.4.7" }, {}, { ...upToDate, updateChannel: "dev" }],
  [{ version: "2.4.9", stable_version: "2.4.7" }, {}, { ...offered, updateChannel: "dev" }],
  [{ version: "2.5.0", stable: "no" }, { skipVersion: "2.5.0" }, { ...upToDate, updateChannel: "" }],
  [
    { version: "2.5.0", stable: "yes", stable_version: "2.5.0" },
    { skipVersion: "2.5.0" },
    { ...offered, updateChannel: "" },
  ],
])("for 2.4.8, the feed %j and the choices %j", (feed, choices, expected) => {
  const decision = decideUpdate(feed, { running: "2.4.8", updateChannel: "", skipVersion: "", ...choices });
  const { changeLog, allowHotUpdate, updateChannel } = decision;
  expect({ isOffered: changeLog !== null, allowHotUpdate, updateChannel }).toEqual(expected);
});
