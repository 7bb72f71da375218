// npm counts packages that hold one system's native code as optional: when their download fails, the installation still
// succeeds, and the programs that need them don't start.

/**
 * Names the packages of which no fitting native code is there.
 * @param {Record<string, { optionalDependencies?: object, os?: string[], cpu?: string[] }>} locked
 *   the lock file's packages, by their folders
 * @param {(folder: string) => boolean} isThere
 * @param {Pick<NodeJS.Process, "platform" | "arch">} system
 */
export function withoutNativeCode(locked, isThere, { platform, arch } = process) {
  const fits = ({ os, cpu }) =>
    (os || cpu) && (os ?? [platform]).includes(platform) && (cpu ?? [arch]).includes(arch);
  return Object.entries(locked)
    .filter(([folder, { optionalDependencies }]) => {
      if (!optionalDependencies || !folder || !isThere(folder)) return false;
      const parts = Object.keys(optionalDependencies).map((name) => folderOf(locked, folder, name));
      const fitting = parts.filter((part) => part && fits(locked[part]));
      return fitting.length > 0 && !fitting.some(isThere);
    })
    .map(([folder]) => folder.slice(folder.lastIndexOf("node_modules/") + "node_modules/".length));
}

/** Where Node finds the package `name` for the one in `folder`. */
function folderOf(locked, folder, name) {
  for (let above = folder; ; above = above.slice(0, above.lastIndexOf("/node_modules/"))) {
    const here = `${above}/node_modules/${name}`;
    if (locked[here]) return here;
    if (!above.includes("/node_modules/")) break;
  }
  return locked[`node_modules/${name}`] ? `node_modules/${name}` : undefined;
}
