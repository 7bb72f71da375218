/*
 * Checks how the catalogue list copes with records and an order that synchronisation has left out
 * of step, and when a password still has to be asked for.
 */
import { expect, test } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { addCatalog, lacksPassword, loadCatalogs, removeCatalog, savePassword } from "./opdsCatalogs";

const titles = () => loadCatalogs().map(({ title }) => title);

test("a catalogue stays in the list if the synced order lacks it", async () => {
  for (const title of ["Old", "New"]) {
    await addCatalog(title, { url: `https://${title}.example.org`, username: "", password: "" });
  }
  expect(titles()).toEqual(["New", "Old"]);
  const [newest, oldest] = loadCatalogs();
  // The order now holds just the id of Old. loadCatalogs appends ids found only among the records,
  // so New moves from first to last instead of vanishing.
  ConfigService.setAllListConfig([oldest?.id], "opdsCatalogList");
  expect(titles()).toEqual(["Old", "New"]);
  await removeCatalog(newest?.id ?? "");
  expect(titles()).toEqual(["Old"]);
});

test("an empty password is one, unless the catalogue came from another device without it", async () => {
  const auth = { url: "https://books.example.org", username: "ann", password: "" };
  await addCatalog("Mine", auth);
  const [mine] = loadCatalogs();
  if (!mine) throw new Error("It was not added");
  expect(lacksPassword(mine, auth)).toBe(false);
  const synced = { id: "1", title: "Other", url: auth.url, username: "ann" };
  expect(lacksPassword(synced, auth)).toBe(true);
  // No record is stored under this id yet. The flag turning from undefined to true is what makes
  // savePassword write one.
  await savePassword(synced, "");
  const [answered] = loadCatalogs().filter(({ id }) => id === "1");
  expect(answered && lacksPassword(answered, auth)).toBe(false);
});
