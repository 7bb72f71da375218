import { build } from "esbuild";

/**
 * A module of the project, for measurements that run in Node.
 * @param {string} path from the project's folder
 */
export async function loadTypeScript(path) {
  const options = { bundle: true, write: false, platform: "node", format: "esm" };
  const built = await build({ ...options, entryPoints: [path] });
  return import(`data:text/javascript,${encodeURIComponent(built.outputFiles[0].text)}`);
}
