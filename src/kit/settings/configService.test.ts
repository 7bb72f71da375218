/*
 * Checks the settings service against the key-value store it really writes to, through its public
 * methods. Most changes are followed by a look at two places: the stored value, and the journal
 * entry under the address that joins type, category, name and key with dots. Store and open book
 * are shared by all tests, so both are reset before each one.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { keyValue } from "@/device/storage/keyValue";
import { ConfigService } from "./configService";

/**
 * Gives undefined if the item has no entry, which a failed expectation then shows.
 */
const operationAt = (address: string) => ConfigService.getAllSyncRecord()[address]?.operation;

beforeEach(() => {
  // The journal is itself an item in the store, so this empties it, too. The open book's key is
  // held in a variable and needs its own reset.
  for (const name of keyValue.names()) ConfigService.removeItem(name);
  ConfigService.currentBookKey = "";
});

describe("the sync journal", () => {
  // Each row holds a label, the change, the expected address and the expected operation. The
  // journal starts empty, and a first entry takes over the operation it is given, so these are
  // plain "update" and "delete". A delete is noted even if there was nothing to delete, and an
  // empty item creates the shelf without putting anything on it.
  it.each<[string, () => void, string, string]>([
    [
      "a reader setting",
      () => ConfigService.setReaderConfig("lang", "de"),
      "config.readerConfig.mobile.lang",
      "update",
    ],
    [
      "a list",
      () => ConfigService.setListConfig("1", "topBooks"),
      "config.listConfig.general.topBooks",
      "update",
    ],
    [
      "an object's entry",
      () => ConfigService.setObjectConfig("a.b", 1, "readingTime"),
      "config.objectConfig.readingTime.a.b",
      "update",
    ],
    [
      "a missing entry's delete",
      () => ConfigService.deleteObjectConfig("x", "pdfCrop"),
      "config.objectConfig.pdfCrop.x",
      "delete",
    ],
    [
      "an empty shelf",
      () => ConfigService.setMapConfig("Sea", "", "shelfList"),
      "config.mapConfig.shelfList.Sea",
      "update",
    ],
    [
      "a shelf's delete",
      () => ConfigService.deleteMapConfig("Sea", "shelfList"),
      "config.mapConfig.shelfList.Sea",
      "delete",
    ],
  ])("notes %s", (_, change, address, operation) => {
    change();
    expect(operationAt(address)).toBe(operation);
  });

  // The last argument turns the journal off. Otherwise a change received by the sync would look
  // like a newer one made here.
  it("has no entry for changes that came from another device", () => {
    ConfigService.setReaderConfig("lang", "de", false);
    ConfigService.setObjectConfig("1", "x", "recordLocation", false);
    ConfigService.deleteObjectConfig("1", "recordLocation", false);
    expect(Object.keys(ConfigService.getAllSyncRecord())).toEqual([]);
  });
});

describe("a book with its own style", () => {
  // Runs after the outer reset, and its order matters: the line height is set while no book is
  // open and so goes to the shared settings. A book's own style applies only when the book is both
  // open and in the list.
  beforeEach(() => {
    ConfigService.setReaderConfig("lineHeight", "1.5");
    ConfigService.setListConfig("42", "seperateStyleBooks");
    ConfigService.currentBookKey = "42";
  });

  it("has its own style settings, which start empty", () => {
    ConfigService.setReaderConfig("fontSize", "20");
    // There is no fallback to the shared "1.5". The journal has one entry for the book's whole
    // style, not one for each setting.
    expect(ConfigService.getReaderConfig("lineHeight")).toBeUndefined();
    expect(operationAt("config.objectConfig.seperateStyleConfig.42")).toBe("update");
    ConfigService.currentBookKey = "";
    expect(ConfigService.getReaderConfig("fontSize")).toBeUndefined();
    expect(ConfigService.getReaderConfig("lineHeight")).toBe("1.5");
  });

  // These keys must count as style settings. If one did not, its value would go to the shared
  // settings and still be found after the book is closed.
  it.each(["backgroundImage", "bookLayout", "mobileMargin"] as const)("keeps its %s to itself", (key) => {
    ConfigService.setReaderConfig(key, "5");
    expect(ConfigService.getReaderConfig(key)).toBe("5");
    ConfigService.currentBookKey = "";
    expect(ConfigService.getReaderConfig(key)).toBeUndefined();
  });

  it("shares all other settings with the other books", () => {
    ConfigService.setReaderConfig("lang", "fr");
    ConfigService.currentBookKey = "";
    expect(ConfigService.getReaderConfig("lang")).toBe("fr");
  });
});

describe("lists and maps", () => {
  it("moves an item to the front and keeps the others in order", () => {
    ConfigService.setAllListConfig(["1", "2", "3"], "recentBooks");
    ConfigService.setListConfig("3", "recentBooks");
    expect(ConfigService.getAllListConfig("recentBooks")).toEqual(["3", "1", "2"]);
  });

  it("takes a book off every shelf that holds it, and journals only those", () => {
    for (const shelf of ["a", "b"]) ConfigService.setMapConfig(shelf, "7", "shelfList");
    ConfigService.setMapConfig("c", "8", "shelfList");
    // Clears the entries that filling the shelves has made, so the two counted below come from the
    // deletion: shelves "a" and "b", but not "c". An emptied shelf stays as an empty list.
    ConfigService.setAllSyncRecord({});
    ConfigService.deleteFromAllMapConfig("7", "shelfList");
    expect(ConfigService.getAllMapConfig("shelfList")).toEqual({ a: [], b: [], c: ["8"] });
    expect(Object.keys(ConfigService.getAllSyncRecord())).toHaveLength(2);
  });

  // "{}" and "null" are valid JSON but no lists, so parsing alone would not catch them.
  it.each(["", "{}", "null"])("reads the text %j as an empty list", (text) => {
    ConfigService.setItem("topBooks", text);
    expect(ConfigService.getAllListConfig("topBooks")).toEqual([]);
  });
});

describe("stored JSON", () => {
  it("is read anew after a change, whichever method made it", () => {
    ConfigService.setItem("readingTime", '{"2":5,"1":6}');
    ConfigService.setObjectConfig("b", 7, "readingTime");
    // JavaScript objects list integer-like keys first and in ascending order, so "1" comes before
    // "2" although it was stored after it, and "b" follows.
    expect(ConfigService.getItem("readingTime")).toBe('{"1":6,"2":5,"b":7}');
    ConfigService.setItem("readingTime", '{"c":8}');
    expect(ConfigService.getAllObjectConfig("readingTime")).toEqual({ c: 8 });
  });

  it("is not created by reading it", () => {
    ConfigService.removeItem("readingTime");
    expect(ConfigService.getAllObjectConfig("readingTime")).toEqual({});
    expect(ConfigService.getItem("readingTime")).toBeFalsy();
  });

  // The unreadable text is kept under a second name, so a later write to the item does not destroy
  // it.
  it("is set aside when it is damaged", () => {
    ConfigService.setItem("readingTime", '{"1":');
    expect(ConfigService.getAllObjectConfig("readingTime")).toEqual({});
    expect(ConfigService.getItem("readingTime.damaged")).toBe('{"1":');
  });

  // A plain assignment to "__proto__" would change the object's prototype, and the entry would be
  // missing from the JSON. A plain lookup of "constructor" would find the inherited function
  // instead of the default.
  it("accepts keys that are also members of Object.prototype", () => {
    ConfigService.setObjectConfig("__proto__", { evil: 1 }, "customFonts");
    expect(ConfigService.getObjectConfig("constructor", "customFonts", "none")).toBe("none");
    expect(ConfigService.getItem("customFonts")).toBe('{"__proto__":{"evil":1}}');
  });
});
