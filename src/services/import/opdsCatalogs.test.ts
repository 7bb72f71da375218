import { expect, test } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { addCatalog, loadCatalogs, removeCatalog } from "./opdsCatalogs";

const titles = () => loadCatalogs().map(({ title }) => title);

test("a catalogue stays in the list if the synced order lacks it", async () => {
  for (const title of ["Old", "New"]) {
    await addCatalog(title, { url: `https://${title}.example.org`, username: "", password: "" });
  }
  expect(titles()).toEqual(["New", "Old"]);
  const [newest, oldest] = loadCatalogs();
  ConfigService.setAllListConfig([oldest?.id], "opdsCatalogList");
  expect(titles()).toEqual(["Old", "New"]);
  await removeCatalog(newest?.id ?? "");
  expect(titles()).toEqual(["Old"]);
});
