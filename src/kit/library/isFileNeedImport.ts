/** Whether a file may be a new book. An unknown MD5 or size says nothing against it. */
export function isFileNeedImport(
  md5: string,
  size: number,
  knownMd5s: ReadonlySet<string>,
  knownSizes: ReadonlySet<number>,
): boolean {
  return !(md5 && knownMd5s.has(md5)) && !(size && knownSizes.has(size));
}
