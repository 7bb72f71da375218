/*
 * Checks the routes for a table of links: two or three slashes, encoded values, dropped
 * parameters, a cut-off fragment, and null for another scheme.
 */
import { expect, it } from "vitest";
import { pathOfLink } from "./pathOfLink";

it.each([
  ["veldo-reader://setting/sync-option", "/setting/sync-option"],
  ["veldo-reader:///bind-drive?code=a%2Fb&state=1", "/bind-drive?code=a%2Fb&state=1"],
  ["veldo-reader://?operation=importFile&url=file%3A%2F%2F%2Fa", "/"],
  ["veldo-reader://login?operation=x&code=5#end", "/login?code=5"],
  ["https://example.org/login", null],
])("opens the screen that %s names", (link, path) => {
  expect(pathOfLink(link)).toBe(path);
});
