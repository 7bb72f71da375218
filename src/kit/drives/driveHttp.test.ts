import { expect, test } from "vitest";
import { cacheDirectory, files } from "@/device/storage/files";
import { formOf, startSmallServer } from "../../../test/servers/frame";
import { DriveHttp } from "./driveHttp";

test("a stretch of a file goes up as a form that a server can read", async ({ onTestFinished }) => {
  const server = await startSmallServer(async (request) => {
    const parts = (await formOf(request)).map(({ name, filename, bytes }) => [name, filename, String(bytes)]);
    return { body: parts };
  });
  onTestFinished(() => server.stop());
  const path = files.join(cacheDirectory, "digits");
  await files.write(path, "0123456789");

  const reply = await new DriveHttp().upload(path, {
    url: server.url,
    method: "POST",
    range: { offset: 2, length: 5 },
    form: { field: "file", filename: '书 "1".epub', fields: { dir: "bücher" } },
  });

  expect(reply.json()).toEqual([
    ["dir", "", "bücher"],
    ["file", '书 "1".epub', "23456"],
  ]);
});
