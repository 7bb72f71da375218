import type english from "./en.json";
import type englishExtra from "./extra/en.json";

// Names that stand in a list of texts and are the same in all languages.
type Company = "Apple" | "Github" | "Google" | "Microsoft";
type Drive = "Box" | "Dropbox" | "Google Drive" | "iCloud" | "MEGA" | "OneDrive" | "pCloud" | "Yandex Disk";
type OwnServer = "Docker" | "FTP" | "SFTP" | "SMB" | "WebDAV";

/** A text of the interface, in English. The compiler refuses one that the catalogues lack: add it to those in `extra/`. */
export type TextKey = keyof typeof english | keyof typeof englishExtra | Company | Drive | OwnServer;

/** What an entry is called: a text of the interface or, with `isOwnName`, a name that is the same in all languages. */
export type Labelled = { label: TextKey; isOwnName?: false } | { label: string; isOwnName: true };
