// Runs s3rver as an S3 service. It checks the access key's id, but no signatures, and accepts requests without a key.

import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { DriveServer } from "./driveServer";
import { startHttpProxy } from "./proxies";
import { startRealServer } from "./realServer";

/** `directUrl` bypasses the fault injection. */
export async function startS3rver(): Promise<DriveServer & { directUrl: string }> {
  const home = mkdtempSync(join(tmpdir(), "veldo-s3rver-"));
  const server = await startRealServer((port) => [
    // It encrypts its continuation tokens with a cipher that newer OpenSSL versions disable by default.
    ...[process.execPath, "--openssl-legacy-provider", "node_modules/s3rver/bin/s3rver.js", "--silent"],
    ...["-d", home, "-a", "127.0.0.1", "-p", String(port), "--configure-bucket", "shelf"],
  ]);
  const proxy = await startHttpProxy(server.port, {
    faultReplies: { busy: { status: 503, body: "<Error><Code>SlowDown</Code></Error>" } },
  });
  const directUrl = `http://127.0.0.1:${server.port}`;
  const address = (path: string) =>
    `${directUrl}/shelf/VeldoReader/${path.split("/").map(encodeURIComponent).join("/")}`;
  const keys = { accessKeyId: "S3RVER", secretAccessKey: "S3RVER" };
  const record = { endpoint: proxy.url, region: "us-east-1", bucketName: "shelf", ...keys };
  return {
    read: async (path) => {
      const reply = await fetch(address(path));
      const bytes = Buffer.from(await reply.arrayBuffer());
      return reply.ok ? bytes : undefined;
    },
    write: async (path, bytes) => {
      await (await fetch(address(path), { method: "PUT", body: new Uint8Array(bytes) })).text();
    },
    record,
    refusedRecord: { ...record, accessKeyId: "wrong" },
    faults: proxy,
    directUrl,
    stop: async () => {
      await Promise.all([proxy.stop(), server.stop()]);
      rmSync(home, { recursive: true, force: true });
    },
  };
}
