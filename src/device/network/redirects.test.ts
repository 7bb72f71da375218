/*
 * Checks the request that `afterRedirect` builds from one POST with keys in its headers, for
 * replies that keep the method or turn it into GET and for targets on the same and on another
 * origin; replies that are no redirect give null.
 */
import { expect, it } from "vitest";
import { afterRedirect } from "./redirects";

const asked = {
  url: "https://api.example/v1/speak?key=mine",
  method: "POST",
  headers: { "X-Api-Key": "mine", authorization: "mine", "Content-Type": "text/plain", Accept: "audio/mpeg" },
  hasBody: true,
};
/**
 * What is left for a foreign server while the POST stays one; as a GET it loses the content type
 * too.
 */
const plain = { "Content-Type": "text/plain", Accept: "audio/mpeg" };

it.each([
  [307, "/v2/speak", "POST", asked.headers],
  [308, "https://other.example/v1", "POST", plain],
  // Another port may be another user's, and without TLS everybody on the way reads along.
  [307, "https://api.example:8443/", "POST", plain],
  [307, "http://api.example/v1/speak", "POST", plain],
  [302, "//other.example/", "GET", { Accept: "audio/mpeg" }],
  [303, "/done", "GET", { "X-Api-Key": "mine", authorization: "mine", Accept: "audio/mpeg" }],
])("after a %i to %s tells the next server only what it may know", (status, location, method, headers) => {
  const url = new URL(location, asked.url).href;
  const hasBody = method === "POST";
  expect(afterRedirect(asked, status, location)).toEqual({ url, method, headers, hasBody });
});

it("takes no other reply for a redirect", () => {
  expect(afterRedirect(asked, 304, "/")).toBeNull();
  expect(afterRedirect(asked, 302, null)).toBeNull();
});
