// How long a person waits between opening the app's address and its first screen.

import { withPage } from "./withPage.mjs";

const ROUNDS = 9;

/** @returns {Promise<{ name: string, figure: string }[]>} */
export function measureFirstScreen() {
  return withPage("dist", async (page, address) => {
    const open = async () => {
      await page.goto(address, { waitUntil: "commit" });
      await page.getByRole("tab").first().waitFor();
      return page.evaluate(() => performance.now());
    };
    const first = await open();
    const times = [];
    for (let round = 0; round < ROUNDS; round++) times.push(await open());
    const median = times.sort((a, b) => a - b)[ROUNDS >> 1];
    return [
      { name: "from the address to the first screen", figure: `${Math.round(median)} ms` },
      { name: "the same in a browser that has never seen it", figure: `${Math.round(first)} ms` },
    ];
  });
}
