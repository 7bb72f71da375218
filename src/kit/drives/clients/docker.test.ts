import { expect } from "vitest";
import { describeDriveContract, writeLocal } from "../../../../test/drives/contract";

describeDriveContract("docker", {
  more: {
    "a silent server is sent no file, one that only cannot list is": async ({ server, drive, connect }) => {
      await writeLocal("book", "1.epub", Buffer.from("text"));
      server.faults.fault = ({ method }) => (method === "GET" ? "hang" : undefined);
      const hasty = connect(server.record, { patience: 0.02 });
      expect(await hasty.uploadFile("1.epub", "1.epub", "book")).toBe(false);
      expect(await server.read("book/1.epub")).toBeUndefined();
      server.faults.fault = ({ method }) => (method === "GET" ? "fail" : undefined);
      expect(await drive.uploadFile("1.epub", "1.epub", "book")).toBe(true);
    },
  },
});
