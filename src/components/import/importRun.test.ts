import { strToU8, zipSync } from "fflate";
import { expect, it } from "vitest";
import { cacheDirectory, files } from "@/device/storage/files";
import { BookUtil } from "@/services/library/bookUtil";
import { ImportPage } from "./importPage";
import { ImportRun } from "./importRun";

it("makes one book of a file that was given twice", async () => {
  const comic = new Uint8Array(zipSync({ "1.png": strToU8("a picture") }));
  const requests = await Promise.all(
    ["comic.cbz", "comic (1).cbz"].map(async (bookName) => {
      const path = files.join(cacheDirectory, bookName);
      await files.write(path, comic);
      const { md5 = "", size } = await files.info(path, { md5: true });
      return { bookName, extension: "cbz", md5, size, path, parserRegex: "" };
    }),
  );
  const run = new ImportRun(new ImportPage({ injectJavaScript() {}, load() {} }, false), () => "");
  run.add(requests);
  await expect.poll(() => run.state.getState().isDone).toBe(true);

  expect(await BookUtil.getBookList()).toHaveLength(1);
  expect(run.state.getState().problems).toEqual(["This book already exists: comic (1).cbz"]);
});
