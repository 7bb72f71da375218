// The app's folders on a drive, in the order in which `downloadAllFiles` downloads them.

export const driveFolders = ["book", "config", "cover", "font"] as const;
