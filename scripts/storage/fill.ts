// Downloads the featured backgrounds and fonts for `npm run storage`; see `fill.mjs`.

import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { defaultDataFolder } from "../../host/defaultDataFolder";
import { FeaturedFiles } from "../../server/featured/featuredFiles";

async function fill(): Promise<void> {
  const { values } = parseArgs({ options: { data: { type: "string" } } });
  // npm runs scripts in the project's folder and keeps the caller's in INIT_CWD. Called from /srv
  // with `--data fonts`, this gives /srv/fonts/files.
  const from = process.env.INIT_CWD ?? process.cwd();
  const folder = resolve(from, values.data ?? join(defaultDataFolder(), "server"), "files");
  const { withoutPackage, failed } = await new FeaturedFiles(folder).provideAll((path) => console.log(path));
  // Files without a package are only listed, while failed ones end the command with an error,
  // since another run may fetch them.
  if (withoutPackage.length > 0) {
    console.log("No package has these; put them there yourself if you have them:");
    for (const path of withoutPackage) console.log(`  ${path.slice(1)}`);
  }
  if (failed.length > 0)
    throw new Error(`${failed.length} files could not be had. Run the command again for them.`);
  console.log(`The files lie in ${folder}`);
}

fill().catch((error) => {
  console.error(error instanceof Error ? error.message : error);
  // Setting the code instead of exiting lets pending output be written.
  process.exitCode = 1;
});
