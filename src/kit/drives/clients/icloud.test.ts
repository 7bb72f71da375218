import { expect } from "vitest";
import { describeDriveContract } from "../../../../test/drives/contract";

const noLine = "The system makes the transfers";

describeDriveContract("icloud", {
  except: {
    "a refused login is no empty drive": "The system logs in",
    "a server that is asked too often is asked again": noLine,
    "a server that says nothing is given up": noLine,
    "a download cut in half leaves the old file": noLine,
    "an upload cut in half is no success": noLine,
    "an upload cut in half leaves the old file": noLine,
  },
  more: {
    "without iCloud Drive it says so": async ({ drive, server }) => {
      server.faults.fault = () => "fail";
      await expect(drive.listFiles("book")).rejects.toMatchObject({ trouble: "unavailable" });
    },
    "a file that is only in the cloud is not taken for absent": async ({ drive, server }) => {
      await server.write("far/.1.epub.icloud", Buffer.from("placeholder"));
      expect(await drive.listFileInfos("far")).toMatchObject([{ name: "1.epub", size: 0 }]);
      expect(await drive.deleteFile("1.epub", "far")).toBe(true);
      expect(await drive.listFiles("far")).toEqual([]);
    },
  },
});
