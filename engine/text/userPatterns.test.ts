import { expect, test, vi } from "vitest";
import { UserPatterns } from "./userPatterns";

/** Answers each question later, like a worker, with the pattern itself as the only match. */
class EchoWorker {
  onmessage: ((event: unknown) => void) | undefined;
  addEventListener() {}
  terminate() {}
  postMessage({ source }: { source: string }) {
    setTimeout(() => this.onmessage?.({ data: [[{ index: 0, groups: [source] }]] }));
  }
}

test("answers each of several searches that are asked for at once", async () => {
  vi.stubGlobal("Worker", EchoWorker);
  const patterns = new UserPatterns();
  const found = await Promise.all(["one", "two", "one"].map((source) => patterns.find(source, ["text"])));
  expect(found.map(([matches]) => matches?.[0]?.groups[0])).toEqual(["one", "two", "one"]);
});
