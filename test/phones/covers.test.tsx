/*
 * Renders the two cover components on the phone implementation of files and records, and checks
 * what appears on the screen. Both tests use the cover file 7.png on the same disk: the first one
 * writes it, the second one deletes it. A change is stored first, then announced, by
 * fetchLibraryFiles for files and by a new render key for records, and then awaited in the cover
 * that is already mounted.
 */
import { testBook } from "../testRecords";
import "../../src/device/start";
import { beforeAll, beforeEach, expect, it, jest } from "@jest/globals";
import { configure, render, screen, waitFor } from "@testing-library/react-native";
import { File } from "expo-file-system";
import { ImageManipulator } from "expo-image-manipulator";
import { ThemeProvider } from "expo-router";
import { AppLightTheme } from "../../src/components/base/themes";
import { BookCover } from "../../src/components/books/BookCover";
import { CollectionCover } from "../../src/components/books/CollectionCover";
import { files } from "../../src/device/storage/files";
import { coverFolder } from "../../src/services/library/libraryFolders";
import { DatabaseService } from "../../src/services/records/databaseService";
import { fetchLibraryFiles } from "../../src/stores/libraryFiles";
import { useManagerStore } from "../../src/stores/managerStore";

const book = testBook({ key: "7", name: "Before" });
beforeAll(() => configure({ asyncUtilTimeout: 10_000 }));
// The app updates itself outside of the tests' actions, which React would warn about.
beforeEach(() => void Reflect.set(globalThis, "IS_REACT_ACT_ENVIRONMENT", false));

/**
 * The flag is on just while render runs, which React Testing Library wraps in act. It is off again
 * before the app's own later updates arrive.
 */
function show(cover: React.ReactNode): void {
  Reflect.set(globalThis, "IS_REACT_ACT_ENVIRONMENT", true);
  render(<ThemeProvider value={AppLightTheme}>{cover}</ThemeProvider>);
  Reflect.set(globalThis, "IS_REACT_ACT_ENVIRONMENT", false);
}

it("generates a cover for a book without one, and shows a book's own cover file", async () => {
  const shrunk = jest.spyOn(ImageManipulator, "manipulate");
  show(<BookCover book={book} />);
  const views = (type: string) => screen.root.findAll((view) => String(view.type).startsWith(type));
  await waitFor(() => expect(views("RNSVGSvgView")).not.toHaveLength(0));
  expect(views("Image")).toHaveLength(0);

  // The file is named after the book's key. The list is fetched after the write, because the
  // mounted cover is not rendered again by the test and has to learn of the file from the store.
  await files.write(files.join(coverFolder, "7.png"), new Uint8Array(70_000));
  await fetchLibraryFiles();
  await waitFor(() => expect(views("Image")).not.toHaveLength(0));
  const address: string = views("Image")[0]?.props.source.uri;
  // The query only makes the image view reload a changed file.
  expect(new File(address.replace(/\?.*/, "")).exists).toBe(true);
  await waitFor(() => expect(shrunk).toHaveBeenCalledWith(expect.stringMatching(/\/7\.png$/)));
});

it("updates the title after a sync", async () => {
  await DatabaseService.saveRecord(book, "books");
  // The first test leaves this file on the disk, and with it the cover would be an image instead
  // of one generated from the title.
  await files.remove(files.join(coverFolder, "7.png"));
  await fetchLibraryFiles();
  show(<CollectionCover bookKeys={["7"]} name="Sea" format="" width={90} height={130} />);
  const shown = (title: string) =>
    waitFor(() => expect(screen.getByText(title, { includeHiddenElements: true })).toBeTruthy());
  await shown("Before");
  await DatabaseService.updateRecord({ ...book, name: "After" }, "books");
  // The key is raised after the record is saved, so that a cover reading the record again finds
  // the new name.
  useManagerStore.getState().setRenderBookKey((key) => key + 1);
  await shown("After");
});
