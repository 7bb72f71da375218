/*
 * Checks which files reach the add-book sheet and when it opens. The results are read from the
 * manager store, where addBookConfigs holds the sheet's files and currentSheet its name. Both
 * tests change shared stores, so the second sets its starting state itself.
 */
import { expect, it } from "vitest";
import type { GivenFile } from "@/device/exchange/givenFiles";
import { files } from "@/device/storage/files";
import { setToastDisplay } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useOpenSheets } from "../sheets/openSheets";
import { importGivenFiles, openAddBookSheet } from "./importSources";

const given = (name: string, isFromFolder: boolean): GivenFile => ({
  name,
  mimeType: "",
  isFromFolder,
  // Writes a real file, because its size and MD5 are read from the returned path.
  copyInto: async (folder) => {
    const path = files.join(folder, name);
    await files.write(path, name);
    return path;
  },
});

it("imports the chosen files, and only the books of a folder", async () => {
  const messages: string[] = [];
  // The progress toast appears only if reading the files takes a while.
  setToastDisplay({
    show: ({ kind, text }) => kind !== "loading" && messages.push(text),
    hide: () => {},
  });
  // The song was chosen singly and passes unfiltered; the picture from the folder is dropped.
  // "Novel.EPUB" shows that capital letters do not matter.
  await importGivenFiles([given("song.mp3", false), given("cover.jpg", true), given("Novel.EPUB", true)]);
  const requests = useManagerStore.getState().addBookConfigs;
  expect(requests?.map(({ bookName }) => bookName)).toEqual(["song.mp3", "Novel.EPUB"]);
  await importGivenFiles([given("cover.jpg", true)]);
  // The identical array shows that the second call did not open the sheet again.
  expect(useManagerStore.getState().addBookConfigs).toBe(requests);
  expect(messages).toEqual(["No supported books found"]);
});

it("waits until a form is closed, also one above another sheet", () => {
  useManagerStore.setState({ currentSheet: "bookDetailSheet", addBookConfigs: null });
  useOpenSheets.setState([{ isForm: true, isScreenUsable: false }], true);
  openAddBookSheet([]);
  expect(useManagerStore.getState()).toMatchObject({
    currentSheet: "bookDetailSheet",
    addBookConfigs: null,
  });
  // The sheet below is gone but the form is still open, so the request must keep waiting.
  useManagerStore.setState({ currentSheet: "" });
  expect(useManagerStore.getState().addBookConfigs).toBeNull();
  useOpenSheets.setState([], true);
  expect(useManagerStore.getState()).toMatchObject({ currentSheet: "addLocalSheet", addBookConfigs: [] });
});
