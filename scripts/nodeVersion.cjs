// Ends a command that this Node is too old for. Nothing here may be newer than Node 12, and it runs before anything that is.

// From 22.12 to 22.17 packages are not found in a folder with letters such as "é". 20 lacks only SQLite, which a package
// can replace.
const [major, minor] = process.versions.node.split(".").map(Number);
const isNewEnough = major > 22 || (major === 22 && minor >= 18) || (major === 20 && minor >= 19);
if (!isNewEnough) {
  console.error(`Veldo Reader needs Node.js 22.18 or newer; this is ${process.versions.node}.`);
  process.exit(1);
}
