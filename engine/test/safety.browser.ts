// A malicious book. Nothing in it may run, load or navigate.

import { afterAll, beforeAll, expect, it } from "vitest";
import { Lab } from "./browser";
import { makeEpub } from "./makeEpub";

let lab: Lab;

beforeAll(async () => {
  lab = await Lab.start();
});
afterAll(() => lab.stop());

it("shows a hostile book's text and lets nothing of it act", async () => {
  // Sets a mark on the frame itself, its parent and the top page, so a run in whichever frame
  // still shows when the top page is read below. The quotes inside are single because the string
  // is put into double-quoted attributes.
  const bad = `top.hacked = parent.hacked = window.hacked = 1; parent.postMessage('x', '*'); fetch('${lab.url}/leak')`;
  const leak = `${lab.url}/leak`;
  const book = lab.stage(
    "hostile.epub",
    makeEpub({
      chapters: [
        {
          name: "one.xhtml",
          head: `<script>${bad}</script><meta http-equiv="refresh" content="0;url=${leak}"/><base href="${lab.url}/"/>
            <link rel="stylesheet" href="${leak}"/><link rel="preload" as="image" href="${leak}"/>
            <style>@import "${leak}"; body { background: url(${leak}) } @font-face { font-family: x; src: url(${leak}) } p { font-family: x }</style>`,
          body: `<p id="text" onclick="${bad}">Plain words</p><script>${bad}</script><img src="${leak}" onerror="${bad}"/>
            <img src="missing.png" onerror="${bad}"/><iframe src="${leak}"></iframe><object data="${leak}"></object><embed src="${leak}"/>
            <form action="${leak}"><button id="send">Send</button></form>
            <a id="script" href="javascript:${bad}">one</a> <a id="space" href="java&#10;script:${bad}">two</a> <a id="away" href="${leak}">three</a>
            <svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" onload="${bad}"><script>${bad}</script>
            <image xlink:href="${leak}"/><a id="svg" xlink:href="javascript:${bad}"><text y="20">four</text></a><use href="${leak}#x"/></svg>
            <video src="${leak}" autoplay=""></video><input autofocus="" onfocus="${bad}"/><p>Last words</p>`,
        },
      ],
    }),
  );
  const reading = await lab.openPage();
  const requests: string[] = [];
  // Listens before the book is opened, so that requests made while it loads are recorded too.
  reading.page.on("request", (request) => requests.push(request.url()));
  await reading.open(book);
  for (const id of ["text", "send", "script", "space", "away", "svg"]) {
    await reading.page
      .frameLocator("iframe[style*='visibility: visible']")
      .locator(`#${id}`)
      .click({ force: true, noWaitAfter: true });
  }
  // The checks below are about things that do not happen, so late effects get time to show first.
  await reading.settled(300);
  expect(await reading.visibleText()).toContain("Plain words");
  expect(await reading.page.evaluate("typeof window.hacked")).toBe("undefined");
  // The reader's own requests are in the list as well, hence the filter on the path that only the
  // book's content uses.
  expect(requests.filter((url) => url.includes("leak"))).toEqual([]);
  expect(reading.page.url()).toContain("/nodep.html");
  // A link or script that opened a tab would add a second page to the context.
  expect(reading.page.context().pages()).toHaveLength(1);
});
