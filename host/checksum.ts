// Takes the place of buffer-crc32 in the host's build: yazl would compute its checksums in script, which takes half of the
// time of a backup.

export { crc32 as unsigned } from "node:zlib";
