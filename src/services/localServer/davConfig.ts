// What the local server does while other devices of the network may write into the served folder: nothing is cached, and
// a page of another device may use WebDAV there. Written in the configuration language of lighttpd, which a phone's
// local server reads.

const servedPaths = "^/dav($|/)";

/** On every answer below `servedPaths`. */
const servedHeaders: Readonly<Record<string, string>> = {
  "Access-Control-Allow-Origin": "*",
  "Access-Control-Allow-Credentials": "true",
};

/** The answer to OPTIONS has these too. */
const optionsHeaders: Readonly<Record<string, string>> = {
  "Access-Control-Allow-Methods":
    "HEAD, GET, DELETE, PUT, PATCH, MOVE, MKCOL, COPY, LOCK, UNLOCK, PROPFIND, PROPPATCH, ORDERPATCH, OPTIONS",
  "Access-Control-Expose-Headers":
    "Content-Range, Date, Etag, Last-Modified, Authorization, MS-Author-Via, DAV",
  "Access-Control-Allow-Headers":
    "Content-Type, Accept, Accept-Encoding, Accept-Language, Range, Referer, Cache-Control, Authorization, Accept-Range, If-Modified-Since, Connection, TE, Depth, DNT, If-Match, Destination, Overwrite",
  "Access-Control-Max-Age": "600",
  "Timing-Allow-Origin": "*",
};

export function getDavConfig(): string {
  return `
server.modules += ("mod_alias", "mod_rewrite", "mod_setenv", "mod_expire")
expire.url = ("" => "access plus 0 seconds")
$HTTP["url"] =~ "${servedPaths}" {
  setenv.add-response-header = (${listOf(servedHeaders)})
  $HTTP["request-method"] == "OPTIONS" {
    setenv.add-response-header = (${listOf({ ...servedHeaders, ...optionsHeaders })})
  }
}
`;
}

function listOf(headers: Readonly<Record<string, string>>): string {
  return Object.entries(headers)
    .map(([name, value]) => `"${name}" => "${value}"`)
    .join(", ");
}
