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
server.modules += ("mod_access", "mod_alias", "mod_setenv"${network ? ', "mod_webdav"' : ""})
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

/** The upload page can be read; books and their manifests can be put by those who know the code. Nothing else. */
const networkRules = ({ port, root, code, extensions }: NetworkSide) => `
$SERVER["socket"] == "0.0.0.0:${port}" {
  server.document-root = ${quoted(root)}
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
      }
    }
  }
}`;
