// The script of `pdfview.html`: a plain PDF viewer and page renderer, used on systems that have none.

import "../polyfills";
import { readPagePart } from "../../src/kit/text/pagePart";
import { readAsUrl } from "../book/cover";
import { outlineOf } from "../book/pdf/outline";
import { linksOf } from "../book/pdf/pageDocument";
import { depthsOf, pageBox, pagePicture, painterOf } from "../book/pdf/painting";
import { PdfFile, prepareWorker } from "../book/pdf/pdfFile";
import { fetchStart } from "../book/ranges";
import { BookError } from "../host";
import {
  type EngineErrorText,
  engineErrorTexts,
  type PdfViewCommand,
  type PdfViewMessage,
  type PdfViewPlace,
  type PdfViewSettings,
} from "../protocol";
import { inTime } from "../timeLimit";
import { PageRow } from "../viewer/pageRow";

const post = (message: PdfViewMessage) => window.ReactNativeWebView?.postMessage(JSON.stringify(message));

/**
 * A BookError brings its own text for the user; for other errors the caller's choice is used, or
 * the damaged-file text without one.
 */
function fail(error: unknown, usual: EngineErrorText = engineErrorTexts.damaged): void {
  post({ event: "error", error: String(error), message: error instanceof BookError ? error.text : usual });
}

/**
 * Set by show and read by goTo, so a goToPage command that comes before the first show does
 * nothing.
 */
let view: { file: PdfFile; row: PageRow } | undefined;

async function open(url: string, password: string): Promise<PdfFile> {
  return inTime(PdfFile.open({ url, password, ...(await fetchStart(url)) }));
}

async function show(file: PdfFile, settings: PdfViewSettings): Promise<void> {
  const { pageCount } = file;
  // Settings count pages from 1, the row from 0. Page 12 of 10 gives min(11, 9) = 9, and a page
  // that is not a number gives 0.
  const start = Math.min(Math.max(settings.page - 1 || 0, 0), pageCount - 1);
  // A page that can't be read still gets a size, so one bad page doesn't stop show.
  const sizeOf = (index: number) =>
    file.withPage(index, async (page) => pageBox(page)).catch(() => ({ width: 1200, height: 1700 }));
  const [outline, size] = await Promise.all([file.withDocument(outlineOf), sizeOf(start)]);
  post({ event: "loaded", pageCount, outline });
  if (!settings.hasAntialiasing) document.body.style.imageRendering = "pixelated";
  let isTold = false;
  const row = new PageRow(settings, size, {
    count: pageCount,
    sizeOf,
    painterOf: (index) => painterOf(file, index, { withoutAnnotations: !settings.hasAnnotations }),
    onPlace: (index, pagePart) => post({ event: "page", page: index + 1, pageCount, pagePart }),
    onTap: (hit) => {
      post({ event: "tap" });
      if (hit) void tellLink(file, hit.index, hit).catch(console.warn);
    },
    // Several pages may fail, but only the first failure of each show is posted.
    onError: (error) => {
      if (!isTold) fail(error, engineErrorTexts.pageDamaged);
      isTold = true;
    },
  });
  // goTo returns at once without a view, so this must come first.
  view = { file, row };
  await goTo({ ...settings, page: start + 1 });
  await row.painted();
  post({ event: "shown" });
}

async function goTo({ page, pagePart, point }: PdfViewPlace): Promise<void> {
  if (!view) return;
  const { file, row } = view;
  const depthOf = (told: string) =>
    file.withPage(page - 1, async (own) => depthsOf(own, pageBox(own))(told.split(",").map(Number)));
  const depth = point ? await depthOf(point).catch(() => 0) : 0;
  // A readable page part wins over the point. A depth of 0, also the result of a failed
  // conversion, passes no position within the page.
  row.goTo(page - 1, readPagePart(pagePart) ?? (depth ? { x: 0, y: depth } : undefined));
}

async function tellLink(file: PdfFile, index: number, { x, y }: { x: number; y: number }): Promise<void> {
  const links = await file.withPage(index, (page, whole) => linksOf(page, whole, pageBox(page)));
  // The tap and the link areas must share the units of pageBox. Where areas overlap, the first in
  // the list wins.
  const link = links.find(
    (area) => x >= area.x && x <= area.x + area.width && y >= area.y && y <= area.y + area.height,
  );
  if (link) post({ event: "link", target: link.href });
}

async function obey(command: PdfViewCommand): Promise<void> {
  // Moves within the view already on screen; the other commands open the file anew.
  if (command.name === "goToPage") return goTo(command);
  const file = await open(command.url, command.password);
  if (command.name === "show") return show(file, command.settings);
  if (command.name === "count") return post({ event: "loaded", pageCount: file.pageCount, outline: [] });
  // This index counts from 0 and is passed on as it is, unlike the page in goTo.
  const picture = await pagePicture(file, command.index, () => command.scale);
  post({ event: "picture", url: await readAsUrl(picture) });
}

prepareWorker();
Object.assign(window, { pdfView: (command: PdfViewCommand) => void obey(command).catch(fail) });
