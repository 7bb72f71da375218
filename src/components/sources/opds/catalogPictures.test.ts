/*
 * Checks the queue behind showablePicture against a small local server: the order in which
 * requests go out, and that a lane is handed on after a failure or a refusal.
 */
import { expect, it, onTestFinished } from "vitest";
import { makePng } from "../../../../engine/test/makePng";
import { startSmallServer } from "../../../../test/servers/frame";
import { showablePicture } from "./catalogPictures";

it("fetches an opened entry's cover before the thumbnails that wait, whatever becomes of others", async () => {
  const server = await startSmallServer(() => ({
    headers: { "content-type": "image/png" },
    body: makePng(6, 9),
  }));
  onTestFinished(server.stop);
  server.fault = ({ path }) => (path === "/silent" ? "hang" : path === "/broken" ? "fail" : undefined);
  const auth = { url: server.url, username: "", password: "" };
  const ask = (name: string, goesFirst = false) =>
    showablePicture(`${server.url}/${name}`, auth, () => name !== "gone", goesFirst).catch(() => "none");

  // These two hang and hold two of the three lanes, so everything after them passes singly through
  // the third.
  for (const name of ["silent", "silent"]) void ask(name);
  const thumbnails = ["broken", "gone", "1", "2"].map((name) => ask(name));
  const pictures = await Promise.all([ask("cover", true), ...thumbnails]);

  const picture = expect.stringMatching(/^data:image\/png/);
  // "broken" rejects and becomes "none"; "gone" is denied by `isWanted` at its turn, so it answers
  // "" without a request.
  expect(pictures).toEqual([picture, "none", "", picture, picture]);
  const answered = server.requests.filter((request) => request !== "GET /silent");
  expect(answered).toEqual(["GET /broken", "GET /cover", "GET /1", "GET /2"]);
});
