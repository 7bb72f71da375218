/*
 * A local HTTP server collects the body of each report, while a stub in place of the global
 * addEventListener shows whether handlers were registered. The order of the tests matters:
 * reportCrash does nothing until startCrashReport has stored an address, and that happens in the
 * last step of the first test.
 */
import { createServer } from "node:http";
import { afterAll, expect, it, vi } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { listen, portOf } from "../../../host/listen";
import { AppConfig } from "../appConfig";
import { reportCrash, startCrashReport } from "./crashReport";

const reports: string[] = [];
const server = createServer(async (request, response) => {
  let body = "";
  for await (const part of request) body += part;
  reports.push(body);
  response.end();
});
await listen(server, 0, "127.0.0.1");
const address = `http://127.0.0.1:${portOf(server)}`;
const listenGlobally = vi.fn();
vi.stubGlobal("addEventListener", listenGlobally);
afterAll(() => server.close());

it("reports only from the newest version, with the user's consent, and if the build has an address for reports", () => {
  expect(startCrashReport(address)).toBe(false);
  ConfigService.setReaderConfig("latestVersion", "99.0.0");
  expect(startCrashReport(address)).toBe(false);
  ConfigService.setReaderConfig("latestVersion", AppConfig.version);
  ConfigService.setReaderConfig("isDisableCrashReport", "yes");
  expect(startCrashReport(address)).toBe(false);
  ConfigService.setReaderConfig("isDisableCrashReport", "no");
  // Version and consent now permit reporting, so the address alone decides. Without an argument it
  // comes from buildSettings.
  expect(startCrashReport()).toBe(false);
  expect(listenGlobally).not.toHaveBeenCalled();
  expect(startCrashReport(address)).toBe(true);
});

it("sends each error once, without secrets", async () => {
  const failure = new TypeError("No picture at http://site.test/a.png?key=hidden");
  reportCrash(failure);
  reportCrash(failure);
  // A marker to wait for, since reportCrash returns no promise.
  reportCrash("later");
  await vi.waitFor(() => expect(reports.join()).toContain("later"));
  const sent = reports.filter((report) => !report.includes("later"));
  // Arrays have to match in length too, so a second report of `failure` would fail here.
  expect(sent.map((report) => JSON.parse(report))).toMatchObject([
    { name: "TypeError", version: AppConfig.version },
  ]);
  expect(sent[0]).not.toContain("hidden");
});
