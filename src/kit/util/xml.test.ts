/*
 * Checks that the depth limit stops deep nesting but not a long, flat document.
 */
import { expect, it } from "vitest";
import { elementsIn, parseXml } from "./xml";

it("refuses XML that is nested so deeply that it would hold the app, however long a feed may be", async () => {
  const deep = Array.from({ length: 2000 }, (_, i) => `<a xmlns:n${i}="n">`).join("");
  await expect(parseXml(deep + "</a>".repeat(2000))).rejects.toThrow("nested too deeply");
  // The tags in the comment and the CDATA section are never closed. If they counted, 1000 entries
  // would exceed the depth limit of 500.
  const entry = '<entry><!-- <p> --><link href="x"/><text><![CDATA[<p>One<br>two]]></text></entry>';
  const feed = await parseXml(`<?xml version="1.0"?><feed>${entry.repeat(1000)}</feed>`);
  expect(elementsIn(feed, "entry")).toHaveLength(1000);
});
