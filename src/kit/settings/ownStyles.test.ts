/*
 * Checks that `completeOwnStyles` copies shared values into existing book styles, and does so only
 * once.
 */
import { expect, it } from "vitest";
import { ConfigService } from "./configService";
import { completeOwnStyles } from "./ownStyles";

it("leaves books that have their own style the shared picture and margin that they have shown", () => {
  const picture = () => ConfigService.getReaderConfig("backgroundImage");
  ConfigService.setReaderConfig("backgroundImage", "3");
  ConfigService.setReaderConfig("mobileMargin", "20");
  ConfigService.setAllListConfig(["1", "2"], "seperateStyleBooks");
  // Book 2's margin of 40 must survive the shared 20: its own style is spread last. Book 1 has no
  // style yet and gets both shared values.
  ConfigService.setObjectConfig("2", { fontSize: "30", mobileMargin: "40" }, "seperateStyleConfig");

  completeOwnStyles();
  ConfigService.currentBookKey = "1";
  expect(picture()).toBe("3");
  ConfigService.currentBookKey = "2";
  expect(ConfigService.getAllObjectConfig("seperateStyleConfig")).toEqual({
    1: { backgroundImage: "3", mobileMargin: "20" },
    2: { backgroundImage: "3", fontSize: "30", mobileMargin: "40" },
  });

  // A style that is new since then starts empty.
  ConfigService.setListConfig("4", "seperateStyleBooks");
  // The first call stored the completion flag, so this one returns early and book 4 gets no shared
  // picture.
  completeOwnStyles();
  ConfigService.currentBookKey = "4";
  expect(picture()).toBeUndefined();
});
