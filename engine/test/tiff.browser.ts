import { afterAll, beforeAll, expect, it } from "vitest";
import { Lab } from "./browser";
import { makeTiff } from "./makeComic";

let lab: Lab;
beforeAll(async () => {
  lab = await Lab.start();
});
afterAll(() => lab.stop());

/**
 * A precision of -1 accepts a difference below 10 / 2 = 5, so 196 to 204 pass for 200. Alpha is
 * compared exactly.
 */
const near = (value: number) => expect.closeTo(value, -1);
const redAndBlue = [
  [near(255), near(0), near(0), 255],
  [near(0), near(0), near(255), 255],
];
const darkAndLight = [60, 200].map((grey) => [near(grey), near(grey), near(grey), 255]);

it.each([
  ["plain", {}, redAndBlue],
  ["deflated", { isDeflated: true }, redAndBlue],
  ["endless", { isEndless: true }, redAndBlue],
  ["made of grey photos", { isPhoto: true }, darkAndLight],
])("draws every strip of a TIFF that is %s", async (name, options, expected) => {
  const page = await lab.browser.newPage();
  await page.goto(`${lab.url}/tiff.html`);
  const url = lab.stage(`${name}.tif`, makeTiff(options));
  const colours = await page.evaluate(async (address) => {
    const answer = await new Promise<string>((postMessage) => {
      Object.assign(window, { ReactNativeWebView: { postMessage } });
      Reflect.get(window, "drawTiff")(address);
    });
    const picture = await createImageBitmap(await (await fetch(JSON.parse(answer).url)).blob());
    const context = new OffscreenCanvas(306, 400).getContext("2d");
    context?.drawImage(picture, 0, 0);
    return [50, 350].map((y) => [...(context?.getImageData(150, y, 1, 1).data ?? [])]);
  }, url);
  expect(colours).toEqual(expected);
});
