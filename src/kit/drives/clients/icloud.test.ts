/*
 * Runs the shared drive contract against the iCloud client, leaving out the cases about logins and
 * connections, which are the system's affair. Two cases are added: iCloud being switched off, and
 * files whose content is not on the device.
 */
import { expect } from "vitest";
import { describeDriveContract } from "../../../../test/drives/contract";

/**
 * The reason shared by the left-out cases about requests and transfers.
 */
const noLine = "The system makes the transfers";

describeDriveContract("icloud", {
  except: {
    "a rejected login is not taken for an empty drive": "The system logs in",
    "a request that the server has rate-limited is repeated": noLine,
    "a request without a reply times out": noLine,
    "an interrupted download keeps the old local file": noLine,
    "an interrupted upload is reported as a failure": noLine,
    "an interrupted upload keeps the old file on the drive": noLine,
  },
  more: {
    "without iCloud Drive it says so": async ({ drive, server }) => {
      server.faults.fault = () => "fail";
      await expect(drive.listFiles("book")).rejects.toMatchObject({ trouble: "unavailable" });
    },
    "a file that is only in the cloud is not taken for absent": async ({ drive, server }) => {
      // The system's placeholder for "1.epub" has a dot before the name and ".icloud" after it.
      // The listing must show the plain name, with size 0 instead of the placeholder's 11 bytes.
      await server.write("far/.1.epub.icloud", Buffer.from("placeholder"));
      expect(await drive.listFileInfos("far")).toMatchObject([{ name: "1.epub", size: 0 }]);
      // Deleting by the plain name has to remove the placeholder, or the file would still be
      // listed.
      expect(await drive.deleteFile("1.epub", "far")).toBe(true);
      expect(await drive.listFiles("far")).toEqual([]);
    },
  },
});
