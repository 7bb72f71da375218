import { randomBytes } from "node:crypto";
import { expect, onTestFinished, test, vi } from "vitest";
import { describeDriveContract, readLocal, upload } from "../../../../test/drives/contract";
import { S3Bucket } from "./s3Bucket";

describeDriveContract("s3compatible", {
  more: {
    "lists beyond the first page": async ({ drive, server }) => {
      const names = Array.from({ length: 1_003 }, (_, at) => `${1_000 + at}.png`);
      for (let at = 0; at < names.length; at += 20) {
        await Promise.all(
          names.slice(at, at + 20).map((name) => server.write(`many/${name}`, Buffer.from("x"))),
        );
      }
      expect(await drive.listFiles("many")).toEqual(names);
    },

    "where a presigned address is refused, the file comes in ranges": async ({ drive, server }) => {
      const content = randomBytes(10 * 1024 * 1024 + 7);
      await server.write("book/large.pdf", content);
      server.faults.fault = ({ path }) => (path.includes("X-Amz-Signature") ? "refuse" : undefined);
      expect(await drive.downloadFile("large.pdf", "large.pdf", "book")).toBe(true);
      expect((await readLocal("book", "large.pdf"))?.equals(content)).toBe(true);
      expect(server.faults.requests.filter((line) => /^GET .*large\.pdf$/.test(line))).toHaveLength(2);
    },

    "with a wrong clock everything works, and a wrong key stays one": async ({ server, connect }) => {
      onTestFinished(() => void vi.useRealTimers());
      for (const hours of [-30, 30]) {
        vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + hours * 3_600_000 });
        const content = randomBytes(100);
        // Each operation may be a client's first.
        expect(await upload(connect(), "clock", "a.epub", content)).toBe(true);
        expect(await connect().listFiles("clock")).toEqual(["a.epub"]);
        expect(await connect().downloadListed({ name: "a.epub", size: 100 }, "b.epub", "clock")).toBe(true);
        expect((await readLocal("clock", "b.epub"))?.equals(content)).toBe(true);
        await expect(connect(server.refusedRecord).listFiles("clock")).rejects.toMatchObject({
          trouble: "refused",
        });
      }
    },

    "a bucket that is not there is no empty drive": async ({ server, connect }) => {
      await expect(connect({ ...server.record, bucketName: "other" }).listFiles("book")).rejects.toThrow();
    },
  },
});

test.each([
  ["https://s3.example.com", {}, "https://shelf.s3.example.com/a%20%281%29"],
  ["https://s3.example.com:443/", { forcePathStyle: "no" }, "https://shelf.s3.example.com/a%20%281%29"],
  ["https://s3.example.com", { forcePathStyle: "1" }, "https://s3.example.com/shelf/a%20%281%29"],
  ["https://s3.example.com", { bucketName: "my.shelf" }, "https://s3.example.com/my.shelf/a%20%281%29"],
  ["http://nas:9000/s3", {}, "http://nas:9000/s3/shelf/a%20%281%29"],
  ["http://10.0.0.2", {}, "http://10.0.0.2/shelf/a%20%281%29"],
])("the address at %s with %o", (endpoint, more, url) => {
  expect(new S3Bucket({ endpoint, bucketName: "shelf", ...more }).request("GET", "a (1)").url).toBe(url);
});

test("signs as the examples that Amazon publishes", () => {
  vi.setSystemTime("2013-05-24T00:00:00Z");
  onTestFinished(() => void vi.useRealTimers());
  const bucket = new S3Bucket({
    endpoint: "https://s3.amazonaws.com",
    region: "us-east-1",
    bucketName: "examplebucket",
    accessKeyId: "AKIAIOSFODNN7EXAMPLE",
    secretAccessKey: "wJalrXUtnFEMI/K7MDENG/bPxRfiCYEXAMPLEKEY",
  });
  const signed = [
    bucket.request("GET", "test.txt", { headers: { range: "bytes=0-9" } }).headers.Authorization,
    bucket.request("GET", "", { query: { prefix: "J", "max-keys": "2" } }).headers.Authorization,
    bucket.presign("test.txt", 86_400),
  ];
  expect(signed.map((text) => text.split("Signature=")[1])).toEqual([
    "f0e8bdb87c964420e857bd35b5d6ed310bd44f0170aba48dd91039c6036bdb41",
    "34b48302e7b5fa45bde8084f4b7868a86f0a534bc59db6670ed5711ef69dc6f7",
    "aeeed9bbccd4d02ee5c0109b86d86835f995330da4c265957d157751f604d404",
  ]);
});
