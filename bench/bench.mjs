// `npm run bench`: prints how fast the app is on this computer, where that makes sense as a ratio to the plainest way
// of doing the same. Each part answers rows of a name and a figure. Words on the command line choose parts by title.

import { prepare } from "../scripts/prepare.mjs";
import { measureAccountServer } from "./accountServer.mjs";
import { measureAnswer } from "./answer.mjs";
import { measureBackup } from "./backup.mjs";
import { measureBooks } from "./books.mjs";
import { measureDrives } from "./drives.mjs";
import { measureFirstScreen } from "./firstScreen.mjs";
import { measureLibrary } from "./library.mjs";
import { measureInPage } from "./measureInPage.mjs";
import { measureSpeech } from "./speech.mjs";
import { measureSync } from "./sync.mjs";

const parts = [
  ["Start", measureFirstScreen],
  ["Settings and records", () => measureInPage("bench/storage.ts")],
  ["Books", measureBooks],
  ["Read-aloud", measureSpeech],
  ["A library of 10,000 books", measureLibrary],
  ["Sync with 20,000 journal entries, over WebDAV", measureSync],
  ["An answer of 2,000 words streams into the assistant", measureAnswer],
  ["200 MB to a drive and back", measureDrives],
  ["A backup of 1 GB", measureBackup],
  ["The account server", measureAccountServer],
];

prepare();
const wanted = new RegExp(process.argv.slice(2).join("|"), "i");
for (const [title, measure] of parts.filter(([title]) => wanted.test(title))) {
  console.log(`\n${title}`);
  for (const { name, figure } of await measure()) console.log(`  ${name.padEnd(58)} ${figure}`);
}
