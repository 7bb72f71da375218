// The rules of a phone's server while other devices of the network may bring books: the upload page can be read, books
// and manifests can be put by those who know the code, and nothing else. Written in the configuration language of
// lighttpd; its root is the folder of the upload page.

/** A file's address as the path that a server of the system wants. */
export const encodeFile = (uri: string): string => decodeURIComponent(uri.replace(/^file:\/\//, ""));

/** `loginFile` lies outside the root, and holds the line `veldo:CODE`. */
export function getDavConfig(loginFile: string, extensions: readonly string[]): string {
  return `
server.modules += ("mod_access", "mod_auth", "mod_authn_file", "mod_setenv")
setenv.set-response-header = ("Cache-Control" => "no-store", "X-Frame-Options" => "DENY")
auth.backend = "plain"
auth.backend.plain.userfile = ${JSON.stringify(encodeFile(loginFile))}
$HTTP["url"] =~ "^/dav($|/)" {
  auth.require = ("" => ("method" => "basic", "realm" => "veldo", "require" => "valid-user"))
  $HTTP["request-method"] !~ "^(PUT|OPTIONS)$" { url.access-deny = ("") }
  $HTTP["url"] !~ "^/dav/([A-Za-z0-9_-]+[.](json|${extensions.join("|")}))?$" { url.access-deny = ("") }
}
`;
}
