// The pages that the app links to, by their paths: a title, then paragraphs. "#" begins a heading.

import { dependencies } from "../../package.json";

/**
 * The tuple makes a title compulsory, and the site's catch-all route takes it off the front before
 * it draws the rest in order. An empty title would count as no page and give 404. The strings go
 * into the HTML escaped, so tags or links written in them would show as plain characters.
 */
type Page = readonly [title: string, ...paragraphs: string[]];

const help: Page = [
  "Help",
  "#My verification code does not come",
  "A server without a mail service prints the code in the terminal in which it was started. If that is not your computer, ask whoever runs it. A code is good for ten minutes and for one use.",
  "#Something “is not set up on this server”",
  "Signing in with Google, Microsoft or GitHub, the public cloud drives, mail to a Kindle and the AI services each need a setting on the server. The file docs/server.md, which comes with the app, tells how to make them.",
  "#Do I need an account?",
  "Not for reading. It is needed to sync, since the server encrypts the credentials of your drives, and for the server's own services.",
  "#Something went wrong",
  "Setting › About us › Get error log gives a file that says what failed. It holds no passwords.",
];

/**
 * Also stands under two paths, "download" and "upgrade-signature", so an edit has to make sense to
 * readers who arrive by either.
 */
const download: Page = [
  "Getting a new version",
  "This server does not build the app. Take a new version from where you got this one. On a computer, replace the project's folder and run npm start; your library lies elsewhere and stays.",
  "A phone only installs an update that is signed like the installed app. If it refuses one, make a backup under Setting › Data management, remove the app, install the new one and restore the backup.",
];

/**
 * Keys are what follows the language in the path, compared exactly: /en/privacy finds "privacy",
 * /en/privacy/ finds nothing and gives 404. The links at the foot of the pages use "support",
 * "term" and "privacy", so renaming one of these breaks them. Numbers such as the 15 devices are
 * plain text that follows no setting. The credits list is put together once, when the module
 * loads, from the names under `dependencies` in package.json, without their versions, as a single
 * paragraph.
 */
export const pages: ReadonlyMap<string, Page> = new Map<string, Page>([
  [
    "",
    [
      "Veldo Reader",
      "This is an account server for the e-book reader Veldo Reader. It signs your devices in, guards the credentials of your drives and can keep your notes and places in step.",
    ],
  ],
  [
    "term",
    [
      "Terms of Service",
      "This server is run by whoever started it: you, or somebody in your household. They decide who may use it and for how long. It comes with no promise that it is always there, so keep a backup of your library.",
      "Your books and notes stay yours. Use the server only for books that you may use, and mail books only to your own devices.",
      "An account can have 15 devices. You can delete it in the app at any time; its logins cannot make another account here afterwards, unless whoever runs the server invites them again.",
    ],
  ],
  [
    "privacy",
    [
      "Privacy Policy",
      "#What this server keeps",
      "Your logins (an e-mail address, or your id and address at a sign-in provider), and the name, system and first sign-in of each device. With Veldo Sync on: your book list, notes, bookmarks, words, plugins, settings and the credential of your drive, all encrypted. Switching Veldo Sync off removes them. An AI answer that you report is kept with its question.",
      "#Who can read it",
      "No other account. Whoever runs the server holds its key, and could.",
      "#What it passes on",
      "Texts that you have translated, looked up or asked about go to the language model that was set up for this server. Codes, and books for a Kindle, go through its mail service. Speech and text recognition happen on the server itself. None of this is kept.",
      "#Deleting your account",
      "Everything of the account is removed at once. A digest of each login stays, so that it cannot register again; the address cannot be read from it.",
    ],
  ],
  ["support", help],
  ["faq", help],
  [
    "add-source",
    [
      "Adding a data source",
      "Sign in, open Setting › Sync options and add the place where your library is to be kept. The app makes the folder VeldoReader there unless you name another.",
      "For WebDAV, S3, FTP, SFTP and SMB, enter the address and login of your storage and press Test. Many services want an app password in place of your usual one.",
      "For Dropbox, Google Drive, OneDrive and the like you sign in on the drive's own page. These have to be set up on this server first.",
    ],
  ],
  [
    "add-thirdparty",
    [
      "Connecting another service",
      "Make a token or an API key in the settings of the service, allow it to write where your notes or words are to go, and paste it into the app's form. It is kept in the device's secure store and sent to that service only.",
    ],
  ],
  ["download", download],
  ["upgrade-signature", download],
  [
    "credits",
    ["Credits", "Veldo Reader stands on free software, among it:", Object.keys(dependencies).join(", ")],
  ],
]);
