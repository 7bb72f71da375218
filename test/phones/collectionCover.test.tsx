/*
 * Renders the cover of a collection with one stored book, then renames the book in the database
 * and expects the new title without rendering again. The start module is imported first, so that
 * it runs before the components and services are loaded.
 */
import "../../src/device/start";
import { expect, it } from "@jest/globals";
import { configure, render, screen, waitFor } from "@testing-library/react-native";
import { ThemeProvider } from "expo-router";
import { AppLightTheme } from "../../src/components/base/themes";
import { CollectionCover } from "../../src/components/books/CollectionCover";
import { Book } from "../../src/kit/records/records";
import { DatabaseService } from "../../src/services/records/databaseService";
import { useManagerStore } from "../../src/stores/managerStore";

it("shows the title that a sync has brought", async () => {
  configure({ asyncUtilTimeout: 10_000 });
  const book = new Book("7", "Before", "", "", "", "", "EPUB", "", 0, 0, "", "");
  await DatabaseService.saveRecord(book, "books");
  render(
    <ThemeProvider value={AppLightTheme}>
      <CollectionCover bookKeys={["7"]} name="Sea" format="" width={90} height={130} />
    </ThemeProvider>,
  );
  // The app goes on by itself between what a test does.
  Reflect.set(globalThis, "IS_REACT_ACT_ENVIRONMENT", false);
  // Tries again until the title appears or the ten seconds are over, and also accepts a title
  // hidden from accessibility.
  const shown = (title: string) =>
    waitFor(() => expect(screen.getByText(title, { includeHiddenElements: true })).toBeTruthy());
  await shown("Before");
  await DatabaseService.updateRecord({ ...book, name: "After" }, "books");
  // The record is saved before the key changes, so whatever reloads because of the key finds the
  // new name.
  useManagerStore.getState().setRenderBookKey((key) => key + 1);
  await shown("After");
});
