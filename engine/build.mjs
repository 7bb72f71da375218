// Builds the engine into assets/lib: the script, the web root with its pages, and a version that depends on their
// content. There is no `--watch`, since a build takes well under a second.

import { createHash } from "node:crypto";
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { build } from "esbuild";
import { strToU8, zipSync } from "fflate";

const here = dirname(fileURLToPath(import.meta.url));
const require = createRequire(import.meta.url);
const output = join(here, "../assets/lib");

/** All files of the engine that the app ships, by name. */
export async function buildEngine({ minify = true, entry = join(here, "main.ts") } = {}) {
  const script = await bundle(entry, minify);
  const pages = await webRoot(minify);
  const version = createHash("sha256");
  for (const [name, bytes] of Object.entries(pages)) version.update(name).update(bytes);
  const files = Object.fromEntries(
    // A fixed date, so that the same content results in the same archive.
    Object.entries(pages).map(([name, bytes]) => [`webroot/${name}`, [bytes, { mtime: "2020-01-01" }]]),
  );
  return {
    script,
    pages,
    archive: zipSync(files, { level: 6 }),
    version: version.digest("hex").slice(0, 12),
  };
}

/**
 * The project's package.json must not set a module type. With "commonjs", esbuild wraps every module that is imported
 * by one without exports, such as a worker, in a function that runs lazily, and the script starts at half the speed.
 */
async function bundle(entry, minify, globalName) {
  const result = await build({
    entryPoints: [entry],
    bundle: true,
    format: "iife",
    target: "chrome92",
    // esbuild underestimates the support in the target browsers.
    supported: { "class-static-blocks": false },
    charset: "utf8",
    legalComments: "none",
    // Imported by a library only for its use outside browsers.
    external: ["fs", "module", "path", "url", "crypto"],
    define: { "import.meta.url": "location.href" },
    minify,
    globalName,
    write: false,
    logLevel: "warning",
  });
  const script = result.outputFiles[0].text;
  // Browsers parse an arrow function twice if it is called at once, but a `function` expression only once.
  return script.replace(/\(\(\) ?=> ?\{/, "(function(){");
}

async function webRoot(minify) {
  const page = String(await readFile(join(here, "pages/reader.html")));
  const pageScript = await bundle(join(here, "pages/reader.ts"), minify);
  const withScript = (script) => strToU8(page.replace("<body>", () => `<body><script>${script}</script>`));
  return {
    "nodep.html": withScript(pageScript),
    // The PDF worker takes the longest to load, so it starts before the app has sent the engine.
    "withdep.html": withScript(`pdfWorker=new Worker("workers/pdf.js");${pageScript}`),
    "upload/index.html": await readFile(join(here, "pages/upload.html")),
    "picture.html": strToU8(
      `<!doctype html><title>Veldo Reader</title><script>${await bundle(join(here, "pages/picture.ts"), minify)}</script>`,
    ),
    "pdfview.html": await readFile(join(here, "pages/pdfview.html")),
    ...(await scriptsOf("parts", ["load"], minify, "window.pavrikPart")),
    ...(await scriptsOf("workers", ["serve", "start"], minify)),
    "tiff.html": await readFile(join(here, "pages/tiff.html")),
    ...hyphenationPatterns(),
    ...(await libraryFiles()),
  };
}

/** Bundles every module of a folder into a script of its own, except for the helpers. */
async function scriptsOf(folder, helpers, minify, globalName) {
  const names = (await readdir(join(here, folder)))
    .flatMap((file) => file.match(/^(\w+)\.ts$/)?.[1] ?? [])
    .filter((name) => !helpers.includes(name))
    .sort();
  const scripts = await Promise.all(
    names.map((name) => bundle(join(here, folder, `${name}.ts`), minify, globalName)),
  );
  return Object.fromEntries(names.map((name, i) => [`${folder}/${name}.js`, strToU8(scripts[i])]));
}

/** Files that the PDF and archive libraries load on demand, with their licences. */
async function libraryFiles() {
  const filesOf = async (from, to, wanted = /./) => {
    const folder = join(here, "../node_modules", from);
    const names = (await readdir(folder)).filter((name) => wanted.test(name)).sort();
    return Object.fromEntries(
      await Promise.all(names.map(async (name) => [to + name, await readFile(join(folder, name))])),
    );
  };
  return {
    "pdf/cmaps.zip": zipSync(await filesOf("pdfjs-dist/cmaps", ""), { level: 0, mtime: "2020-01-01" }),
    ...(await filesOf("pdfjs-dist/iccs", "pdf/iccs/")),
    ...(await filesOf("pdfjs-dist/standard_fonts", "pdf/standard_fonts/")),
    ...(await filesOf("pdfjs-dist/wasm", "pdf/wasm/", /\.wasm$|^LICENSE/)),
    ...(await filesOf("7z-wasm", "archives/", /\.wasm$|License\.txt$/)),
  };
}

/** Only loaded for books in languages that the browser can't hyphenate. */
function hyphenationPatterns() {
  const languages =
    "bg ca cs da de-1996 en-us es et fi fr hr id it lt lv nb nl pl pt ro ru sk sl sv tr uk".split(" ");
  return Object.fromEntries(
    languages.map((name) => [
      `hyphens/${name.split("-")[0]}.json`,
      strToU8(JSON.stringify(require(`hyphen/patterns/${name}`))),
    ]),
  );
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  const { script, archive, version } = await buildEngine();
  await mkdir(output, { recursive: true });
  await writeFile(join(output, "pavrik.min.txt"), script);
  await writeFile(join(output, "webroot.zip"), archive);
  await writeFile(join(output, "version.txt"), version);
  console.log(
    `Engine ${version}: script ${Math.round(script.length / 1024)} KB, web root ${Math.round(archive.length / 1024)} KB`,
  );
}
