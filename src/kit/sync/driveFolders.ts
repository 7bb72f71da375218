// The folders that the app keeps on a drive, in the order in which everything is downloaded.

export const driveFolders = ["book", "config", "cover", "font"] as const;
