/*
 * Checks the messages shown for failures, using one table of sample errors. The first test runs
 * the whole table through each language and looks for raw foreign text, unfilled placeholders and
 * missing translations. The second picks four entries by their label and checks that their
 * messages differ.
 */
import { expect, it } from "vitest";
import { DeviceError } from "@/device/deviceError";
import { networkFailure, otherFailure } from "@/kit/account/serverReply";
import { DriveError, type DriveTrouble } from "@/kit/drives/driveClient";
import { Refusal } from "@/kit/util/refusal";
import { i18n } from "@/locales/i18n";
import { languages } from "@/locales/languages";
import { noSound } from "@/plugins/registry";
import { NO_KEY } from "@/plugins/serviceHttp";
import { ServerRefusal } from "./account/sessionClient";
import { explainFailure } from "./explainFailure";

/** What a system, a library or a service says itself. */
const RAW = "getaddrinfo ECONNREFUSED";
/**
 * The Record type makes the compiler demand an entry for each DriveTrouble, so a new kind cannot
 * be left out of the table below. Only the keys are used.
 */
const troubles: Record<DriveTrouble, null> = {
  refused: null,
  unreachable: null,
  full: null,
  busy: null,
  missing: null,
  unavailable: null,
  other: null,
};

const failures: Record<string, unknown> = {
  "no network": new DeviceError({ code: "unreachable", message: RAW }),
  silence: new DeviceError({ code: "timeout", message: RAW }),
  "a full disk": new DeviceError({ code: "full", message: "The disk is full" }),
  "a damaged disk": new DeviceError({ code: "other", message: RAW }),
  "an unreadable answer": new SyntaxError(RAW),
  "no error": undefined,
  "a country without the service": new Refusal(RAW, 403, "unsupported_country_region_territory"),
  "a missing key": new Error(NO_KEY),
  "a silent voice": new Error(noSound),
  "the account server away": new ServerRefusal(networkFailure()),
  "an unknown account server": new ServerRefusal(otherFailure(RAW)),
  ...Object.fromEntries(
    [400, 401, 402, 403, 404, 413, 429, 456, 500, 503, "58002"].map((status) => [
      `status ${status}`,
      new Refusal(RAW, status),
    ]),
  ),
  ...Object.fromEntries(
    Object.keys(troubles).map((trouble) => [
      `a drive: ${trouble}`,
      new DriveError(trouble as DriveTrouble, RAW),
    ]),
  ),
};

it.each(languages.map(({ code }) => code))(
  "explains every failure in %s, in nobody else's words",
  async (code) => {
    // The language is global state, so the English texts are collected before switching.
    await i18n.changeLanguage("en");
    const inEnglish = Object.values(failures).map((error) => explainFailure("Xyz", error));
    await i18n.changeLanguage(code);
    // Both passes go over the same object in the same order, so index `at` finds the English text
    // of the same failure.
    for (const [at, [failure, error]] of Object.entries(failures).entries()) {
      const told = explainFailure("Xyz", error);
      // ECONN occurs in RAW and would show that its text got through; two braces would be a
      // placeholder left unfilled.
      expect(told, failure).not.toMatch(/ECONN|\{\{/);
      if (code !== "en") expect(told, failure).not.toBe(inEnglish[at]);
    }
  },
);

it("names who has failed, and tells a wrong key from a missing network", () => {
  const told = ["no network", "status 401", "status 58002", "a drive: refused"].map((name) =>
    explainFailure("Notion", failures[name]),
  );
  expect(told.every((text) => text.includes("Notion"))).toBe(true);
  // Four distinct texts: equal ones would collapse in the set.
  expect(new Set(told).size).toBe(4);
});
