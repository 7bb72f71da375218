// `npm run storage`: puts the featured backgrounds and fonts into a server's folder. What is there already stays.

import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { installPackages } from "../prepare.mjs";
import { fetchFonts } from "./fetchFonts.mjs";

function fail(error) {
  console.error(error.message);
  process.exitCode = 1;
}

async function fill() {
  const { values } = parseArgs({ options: { data: { type: "string" } } });
  installPackages();
  const { drawBackgrounds } = await import("./drawBackgrounds.mjs");
  const { loadTypeScript } = await import("../../bench/loadTypeScript.mjs");
  const { defaultDataFolder, featuredBackgrounds, featuredFamilies } = await loadTypeScript(
    "scripts/storage/catalogues.ts",
  );
  const from = process.env.INIT_CWD ?? process.cwd();
  const folder = resolve(from, values.data ?? join(defaultDataFolder(), "server"), "files");

  await drawBackgrounds(featuredBackgrounds, folder).catch(fail);
  const rows = featuredFamilies().flatMap((family) => family.rows);
  const { withoutPackage, failed } = await fetchFonts(rows, join(folder, "fonts"));
  if (withoutPackage.length > 0) {
    console.log("No package has these; put them there yourself if you have them:");
    for (const { url } of withoutPackage) console.log(`  fonts${url}`);
  }
  if (failed.length > 0)
    throw new Error(`Not fetched: ${failed.join(", ")}. Run the command again for them.`);
  console.log(`The files lie in ${folder}`);
}

await fill().catch(fail);
