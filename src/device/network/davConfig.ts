// What a phone's web server answers and to whom, in the configuration language of lighttpd.
//
// The system runs one server at a time. So the same one also takes books from the network while the screen for that is
// open, at a port of its own: the pages that the app has open keep their address.

/** Folders are plain paths without a slash at their end. */
export interface ServedFolders {
  /** Begins every path: other apps of the phone can reach the port. */
  secret: string;
  root: string;
  /** Folders outside the root, served as `lent/NAME/`. */
  lent: Readonly<Record<string, string>>;
}

export interface NetworkSide {
  port: number;
  root: string;
  /** What those who upload have to know. */
  code: string;
  extensions: readonly string[];
  /** A plain path; the server writes there who has tried a wrong code. */
  log: string;
  /** Addresses that get no further try. */
  refused: readonly string[];
}

const MOST_GUESSES = 10;

/** Those who have tried too many codes, by what the server has written into the log. */
export function guessersIn(log: string, { code }: Pick<NetworkSide, "code">): string[] {
  const tries = new Map<string, number>();
  for (const [, address = ""] of log.matchAll(new RegExp(`access_deny /${code}/(\\S+)`, "g")))
    tries.set(address, (tries.get(address) ?? 0) + 1);
  return [...tries.keys()].filter((address) => (tries.get(address) ?? 0) >= MOST_GUESSES);
}

const types: Record<string, string> = {
  ".html": "text/html",
  ".js": "text/javascript",
  ".css": "text/css",
  ".json": "application/json",
  ".wasm": "application/wasm",
  ".ttf": "font/ttf",
  ".otf": "font/otf",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".gif": "image/gif",
  ".webp": "image/webp",
  ".svg": "image/svg+xml",
  ".pdf": "application/pdf",
  "": "application/octet-stream",
};

const headers = {
  "Cache-Control": "no-store",
  "Cross-Origin-Resource-Policy": "same-origin",
  "Referrer-Policy": "no-referrer",
  "X-Content-Type-Options": "nosniff",
  "X-Frame-Options": "SAMEORIGIN",
};

const quoted = (text: string) => JSON.stringify(text);
const table = (entries: Readonly<Record<string, string>>) =>
  `(${Object.entries(entries).map((pair) => pair.map(quoted).join(" => "))})`;

const denyAll = 'url.access-deny = ("")';

export function getDavConfig({ secret, root, lent }: ServedFolders, network?: NetworkSide): string {
  // The first that fits is taken.
  const places = [...Object.entries(lent).map(([name, folder]) => [`lent/${name}/`, folder]), ["", root]];
  const aliases = places.map(([path, folder]) => [`/${secret}/${path}`, `${folder}/`]);
  // The app's own pages stand side by side at the top. All below is data, such as staged books: opened as a page, it has
  // no scripts and no origin.
  return `
server.modules += ("mod_access", "mod_alias", "mod_setenv"${network ? ', "mod_rewrite", "mod_webdav"' : ""})
mimetype.assign = ${table(types)}
alias.url = ${table(Object.fromEntries(aliases))}
setenv.set-response-header = ${table(headers)}
$HTTP["url"] !~ "^/${secret}/(workers/)?[^/]*$" {
  setenv.set-response-header = ${table({ ...headers, "Content-Security-Policy": "sandbox" })}
}
$HTTP["url"] !~ "^/${secret}/" { ${denyAll} }
$HTTP["host"] !~ "^127[.]0[.]0[.]1(:[0-9]+)?$" { ${denyAll} }
$HTTP["request-method"] !~ "^(GET|HEAD)$" { ${denyAll} }
$REQUEST_HEADER["Sec-Fetch-Site"] =~ "^(cross-site|same-site)$" { ${denyAll} }
${network ? networkRules(network) : ""}`;
}

/**
 * The upload page can be read; books and their manifests can be put by those who know the code, and replace none that is
 * there. Nothing else.
 *
 * The server keeps no count of wrong codes. It leads them to an address that names the caller, and that only it can know,
 * and writes into the log that it has refused this one.
 */
const networkRules = ({ port, root, code, extensions, log, refused }: NetworkSide) => `
$SERVER["socket"] == "0.0.0.0:${port}" {
  server.document-root = ${quoted(root)}
  server.errorlog = ${quoted(log)}
  alias.url = ()
  setenv.set-response-header = ${table(headers)}
  ${denyAll}
  $HTTP["request-method"] == "GET" {
    $HTTP["url"] =~ "^/(texts[.]json)?$" { url.access-deny = () }
  }
  $REQUEST_HEADER["Authorization"] == ${quoted(`Basic ${btoa(`veldo:${code}`)}`)} {
    $HTTP["request-method"] =~ "^(PUT|OPTIONS)$" {
      $HTTP["url"] =~ "^/dav/([A-Za-z0-9_-]+[.](json|${extensions.join("|")}))?$" {
        url.access-deny = ()
        webdav.activate = "enable"
        setenv.set-request-header = ("If-None-Match" => "*")
      }
    }
  } else $REQUEST_HEADER["Authorization"] != "" {
    $HTTP["remoteip"] =~ "^(.+)$" { url.rewrite-once = ("" => "/${code}/%1") }
  }
  $HTTP["url"] =~ "^/${code}/" { debug.log-request-handling = "enable" }
${refused
  .map(
    (address) =>
      `  $HTTP["remoteip"] == ${quoted(address)} {
    $HTTP["url"] !~ "^/(texts[.]json)?$" { ${denyAll} }
    debug.log-request-handling = "disable"
  }`,
  )
  .join("\n")}
}`;
