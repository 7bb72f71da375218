// Speech to a file by the program espeak-ng, where it is installed. A text reaches it as its input, never as an option.

import { execFile } from "node:child_process";
import { promisify } from "node:util";
import type { DeviceVoice, SpeechOrder } from "../src/device/host/hostProtocol";
import { readEspeakVoices } from "./espeakVoices";
import { writeAside } from "./files";
import { HostFailure } from "./paths";

const run = promisify(execFile);
const PROGRAM = "espeak-ng";
const NORMAL = { wordsAMinute: 175, pitch: 50 };

export class Speech {
  #voices: DeviceVoice[] = [];

  /** None without the program; it may be installed while the host runs. */
  async voices(): Promise<DeviceVoice[]> {
    if (this.#voices.length > 0) return this.#voices;
    const { stdout } = await run(PROGRAM, ["--voices"]).catch(() => ({ stdout: "" }));
    this.#voices = readEspeakVoices(stdout.trim().split("\n").slice(1)).map(({ file, name, language }) => ({
      identifier: `espeak:${file}`,
      name,
      language,
    }));
    return this.#voices;
  }

  async synthesize(order: SpeechOrder, path: string, signal: AbortSignal): Promise<void> {
    const voice = chooseVoice(await this.voices(), order);
    if (!voice) throw new HostFailure("missing", `${PROGRAM} is not installed, or has no such voice`);
    const options = [
      ["-v", voice.identifier.replace("espeak:", "")],
      ["-s", String(Math.round(NORMAL.wordsAMinute * (order.rate || 1)))],
      ["-p", String(Math.round(NORMAL.pitch * (order.pitch || 1)))],
      ["-b", "1", "--stdin"],
    ].flat();
    await writeAside(path, async (temporary) => {
      const speaking = run(PROGRAM, [...options, "-w", temporary], { signal });
      // A program that has ended early says so itself. Two brackets would begin its phoneme notation.
      speaking.child.stdin?.on("error", () => {}).end(`${order.text.replace(/\[\[|\p{Cc}/gu, " ")} \n`);
      await speaking;
    });
  }
}

function chooseVoice(voices: DeviceVoice[], { voiceId, language }: SpeechOrder): DeviceVoice | undefined {
  if (voiceId) return voices.find(({ identifier }) => identifier === voiceId);
  const base = (tag: string) => tag.split("-")[0];
  return (
    voices.find((voice) => voice.language === language) ??
    voices.find((voice) => base(voice.language) === base(language))
  );
}
