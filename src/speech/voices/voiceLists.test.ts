/*
 * Checks the voice lists from their sources to the names that users read. The cases for former and
 * custom voices work on bundled lists and made-up records, while the server case starts a local
 * test server. The cases that need real speech are skipped where the program espeak is not found.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { speech } from "@/device/sound/speech";
import { files } from "@/device/storage/files";
import { programOf } from "../../../scripts/debianPackages.mjs";
import { chooseServer } from "../../../test/account/signIn";
import { startTestServer } from "../../../test/account/testServer";
import { testPlugin } from "../../../test/testRecords";
import {
  customVoices,
  deviceVoices,
  formerVoices,
  nameWithGender,
  serverVoices,
  sortLanguageList,
} from "./voiceLists";

// The set drops repeated identifiers, so 613 distinct ones must remain from the two lists
// together.
it("knows each former voice of the server once, those of the device's language first", async () => {
  const voices = await formerVoices();
  expect(new Set(voices.map(({ identifier }) => identifier)).size).toBe(54 + 559);
  expect(voices).toContainEqual(
    expect.objectContaining({ name: "Xiaobei 辽宁", gender: "female", family: "Kokoro" }),
  );
  const languages = sortLanguageList(voices, "en");
  // Languages that start with "en" keep the order in which the voices bring them, hence "en-US"
  // before "en-GB". Only the others are sorted, which puts "af-ZA" at their head.
  expect(languages.slice(0, 2)).toEqual(["en-US", "en-GB"]);
  expect(languages.find((language) => !language.startsWith("en"))).toBe("af-ZA");
});

it.skipIf(!programOf("espeak"))(
  "offers what the server can speak: of each language a woman and a man",
  async () => {
    const server = await startTestServer();
    // Registered before anything else can fail, so the server stops in that case too.
    onTestFinished(server.stop);
    await chooseServer(server.url);
    const voices = (await serverVoices()).filter(({ language }) => language === "en-US");
    expect(voices.map(nameWithGender)).toEqual([
      "eSpeak English (America) - Female",
      "eSpeak English (America) - Male",
    ]);
  },
);

it("says why the server has no voices", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const reasons: string[] = [];
  // An empty list together with a reason requires a reply with the code 501 or 503. Other failures
  // would return the former voices.
  expect(await serverVoices((reason) => reasons.push(reason))).toEqual([]);
  expect(reasons).toEqual([expect.stringContaining("account server can't be reached")]);
});

// In the second row " - Male" is cut out of the middle, which leaves "MiMo TTS - Dean (en-US)" to
// be split at the first " - ". The third row has no gender, so "Female voice" stays part of the
// name. "nova" has no separator and gets no family.
it.each([
  ["Polly - Hans (de-DE) - Male", "male", "Polly", "Hans (de-DE)", "Hans (de-DE) - Male"],
  ["MiMo TTS - Dean - Male (en-US)", "male", "MiMo TTS", "Dean (en-US)", "Dean (en-US) - Male"],
  ["Grok TTS - Ara - Female voice", "", "Grok TTS", "Ara - Female voice", "Ara - Female voice"],
  ["nova", "female", undefined, "nova", "nova - Female"],
])("tells a service's %s by its name and its sex, each once", (displayName, gender, family, name, shown) => {
  const voiceList = [{ name: "v", displayName, gender, locale: "de" }];
  const [voice] = customVoices([testPlugin({ key: "k", type: "voice", voiceList })]);
  expect(voice).toMatchObject({ name });
  expect(voice?.family).toBe(family);
  expect(voice && nameWithGender(voice)).toBe(shown);
});

it.skipIf(!programOf("espeak"))(
  "has the device speak to a file, also a text that looks like options",
  async () => {
    const voice = (await deviceVoices()).find(({ language }) => language === "en-US");
    const order = {
      text: "--help me, [[please",
      voiceId: voice?.identifier ?? "none",
      language: "en-US",
      pitch: 1,
    };
    const sizeAt = async (rate: number) =>
      (await files.info((await speech.synthesizeSpeech({ ...order, rate })).filePath)).size;
    // Faster speech is shorter and gives a smaller file. At three times the rate it must be less
    // than half as large, and the lower limit of 2,000 bytes rules out a file with hardly any
    // sound.
    const [normal, fast] = [await sizeAt(1), await sizeAt(3)];
    expect(fast).toBeGreaterThan(2_000);
    expect(normal).toBeGreaterThan(2 * fast);
    await expect(
      speech.synthesizeSpeech({ ...order, voiceId: "espeak:../x", rate: 1 }),
    ).rejects.toMatchObject({ code: "missing" });
  },
);
