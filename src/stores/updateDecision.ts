// Decides whether the newest version of the update feed is offered, and whether the running version may update its
// script.

import { compareVersions } from "@/kit/util/formatting";

/** The update feed's record of the newest version. */
export interface UpdateRecord {
  version: string;
  stable_version?: string;
  /** "yes" for a release, anything else for a developer version. */
  stable?: string;
  [field: string]: unknown;
}

/** Returns the record in the feed's reply. Throws if there is none. */
export function readUpdateFeed(reply: unknown): UpdateRecord {
  const log: unknown = typeof reply === "object" && reply !== null && "log" in reply ? reply.log : undefined;
  if (typeof log === "object" && log !== null && "version" in log && typeof log.version === "string") {
    return { ...log, version: log.version };
  }
  throw new Error("The update feed names no version");
}

interface Choices {
  running: string;
  /** "stable", "dev", or "" if the user has not chosen. */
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
  // Users of a version newer than the stable one are testers.
  const isTester = choices.updateChannel === "" && compareVersions(running, stable) > 0;
  const updateChannel = isTester ? "dev" : choices.updateChannel;
  if (running === stable && updateChannel !== "dev") {
    return { changeLog: null, allowHotUpdate: true, updateChannel };
  }
  const isNewer = compareVersions(feed.version, running) > 0;
  return { changeLog: isNewer ? feed : null, allowHotUpdate: !isNewer, updateChannel };
}
