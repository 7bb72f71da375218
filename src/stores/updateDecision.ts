// Whether the newest version on the update feed is offered to the user, and whether the running version may take
// updates of its script.

import { compareVersions } from "@/kit/util/formatting";

/** What the update feed says about the newest version. */
export interface UpdateRecord {
  version: string;
  stable_version?: string;
  /** "yes" for a release, anything else for a developers' version. */
  stable?: string;
  [field: string]: unknown;
}

/** The record in the feed's reply. Throws when there is none. */
export function readUpdateFeed(reply: unknown): UpdateRecord {
  const log: unknown = typeof reply === "object" && reply !== null && "log" in reply ? reply.log : undefined;
  if (typeof log === "object" && log !== null && "version" in log && typeof log.version === "string") {
    return { ...log, version: log.version };
  }
  throw new Error("The update feed names no version");
}

interface Choices {
  running: string;
  /** "stable", "dev", or empty when the user has not chosen. */
  updateChannel: string;
  skipVersion: string;
}

export interface UpdateDecision {
  changeLog: UpdateRecord | null;
  allowHotUpdate: boolean;
  updateChannel: string;
}

export function decideUpdate(feed: UpdateRecord, choices: Choices): UpdateDecision {
  const { running, skipVersion } = choices;
  const stable = feed.stable_version || "1.0.0";
  if (feed.stable === "no" && skipVersion === feed.version) {
    return { changeLog: null, allowHotUpdate: true, updateChannel: choices.updateChannel };
  }
  // Who runs a version newer than the stable one is a tester.
  const isTester = choices.updateChannel === "" && compareVersions(running, stable) > 0;
  const updateChannel = isTester ? "dev" : choices.updateChannel;
  if (running === stable && updateChannel !== "dev") {
    return { changeLog: null, allowHotUpdate: true, updateChannel };
  }
  const isNewer = compareVersions(feed.version, running) > 0;
  return { changeLog: isNewer ? feed : null, allowHotUpdate: !isNewer, updateChannel };
}
