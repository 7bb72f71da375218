// A small OPDS catalogue with login: a root feed, a shelf with two pages, a search, covers and one book.

import { createHash } from "node:crypto";
import { makePng } from "../../engine/test/makePng";
import { type SmallReply, type SmallRequest, startSmallServer } from "./frame";

/**
 * The quotes must be escaped in a Digest header. The password has a non-ASCII letter, a colon and
 * a final space, which a client must neither drop nor trim.
 */
export const opdsLogin = { username: 'ann "a"', password: "pä:ss " };

const md5 = (...parts: unknown[]) => createHash("md5").update(parts.join(":")).digest("hex");
const link = (rel: string, href: string, type = "application/atom+xml") =>
  `<link rel="${rel}" href="${href}" type="${type}"/>`;
const feed = (...parts: string[]) => ({
  body: `<feed xmlns="http://www.w3.org/2005/Atom"><title>Books</title>${parts.join("")}</feed>`,
});
const book = (title: string) =>
  `<entry><title>${title}</title><author><name>Ann Author</name></author><summary type="html">&lt;p>A tale.&lt;/p></summary>` +
  `${link("http://opds-spec.org/image", "cover.png", "image/png")}${link("http://opds-spec.org/acquisition", "get", "application/epub+zip")}</entry>`;
/**
 * `books(1)` gives volumes 1 to 15 and `books(16)` gives 16 to 30, so the two pages don't overlap.
 */
const books = (from: number) => Array.from({ length: 15 }, (_, at) => book(`Volume ${from + at}`));

function isAdmitted({ headers: { authorization = "" }, url }: SmallRequest, scheme: string): boolean {
  const { username, password } = opdsLogin;
  if (scheme === "Basic")
    return authorization === `Basic ${Buffer.from(`${username}:${password}`).toString("base64")}`;
  // Values are quoted strings, possibly with escapes, or bare words such as `nc=00000001`.
  const pairs = [...authorization.matchAll(/(\w+)=("(?:[^"\\]|\\.)*"|\w+)/g)];
  // JSON parsing removes the quotes and backslashes, so the user name can be compared with the
  // plain one.
  const sent = Object.fromEntries(
    pairs.map(([, name, value = ""]) => [name, value[0] === '"' ? JSON.parse(value) : value]),
  );
  // The Digest response for MD5 with qop "auth". The server's own nonce and the requested path are
  // hashed, not the values that the client states for them, and only GET requests can match.
  const expected = md5(
    md5(username, "shelf", password),
    "n0nce",
    sent.nc,
    sent.cnonce,
    "auth",
    md5("GET", url.pathname + url.search),
  );
  return sent.username === username && sent.response === expected;
}

export function startOpdsServer(epub: Uint8Array, scheme: "Basic" | "Digest" = "Digest") {
  return startSmallServer((request) => {
    const { pathname, searchParams } = request.url;
    // Redirects before the login check; `to` selects another target.
    if (pathname === "/") return { status: 302, headers: { location: searchParams.get("to") ?? "/opds/" } };
    if (!isAdmitted(request, scheme)) {
      // "auth-int" comes first, so the client has to pick "auth" from the list, the only one that
      // `isAdmitted` computes.
      return {
        status: 401,
        headers: { "www-authenticate": `${scheme} realm="shelf", nonce="n0nce", qop="auth-int,auth"` },
      };
    }
    const pages: Record<string, SmallReply> = {
      "/opds/": feed(
        link("search", "search.xml", "application/opensearchdescription+xml"),
        `<entry><title>Novels</title>${link("subsection", "novels")}</entry>`,
      ),
      "/opds/novels": feed(link("next", "more"), ...books(1)),
      "/opds/more": feed(...books(16)),
      "/opds/search.xml": {
        // The plain feed, for news readers, has no files.
        body: `<d><Url type="text/html" template="no"/><Url type="application/atom+xml" template="news/{searchTerms}"/>
          <Url type="application/atom+xml;profile=opds-catalog" template="find/{searchTerms}/{startPage?}{atom:author?}"/></d>`,
      },
      "/opds/cover.png": { headers: { "content-type": "image/png" }, body: makePng(60, 90) },
      "/opds/get": { body: epub },
    };
    // The path is still percent-encoded here: "/opds/find/war%20%26%20peace/1" gives the title
    // "About war and peace". An empty search term falls through to the 404.
    const query = /^\/opds\/find\/(.*)\/1$/.exec(pathname)?.[1];
    // Results lie two levels deeper than the other feeds, so the book's relative link has to climb
    // back to "/opds/get".
    return query
      ? feed(book(`About ${decodeURIComponent(query).replace("&", "and")}`).replace('"get"', '"../../get"'))
      : (pages[pathname] ?? { status: 404 });
  });
}
