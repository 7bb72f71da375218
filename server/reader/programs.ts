// Speech and text recognition by the programs espeak-ng and tesseract. What a caller sends reaches them as their input
// only; their arguments are numbers, and names that the programs themselves have listed.

import { execFile } from "node:child_process";
import { availableParallelism } from "node:os";
import { readEspeakVoices } from "../../host/espeakVoices";
import {
  AzureTTSVoiceList,
  OfficialVoiceList,
  type ServerVoice,
} from "../../src/kit/config/voices/serverVoices";
import { MB, notSetUp, Refusal } from "../base/api";
import { isMissingFile } from "../base/settings";

export interface Speech {
  text: string;
  language: string;
  /** One that `listVoices` names, or a former one such as "bf_emma" or "de-DE-KatjaNeural". */
  voice: string;
  speed: number;
  pitch: number;
}

const espeakNames = new Map([
  ["zh", "cmn"],
  ["zh-hk", "yue"],
  ["en", "en-us"],
  ["fr", "fr-fr"],
]);

/** Voices that the app used to offer: those who have chosen one still hear its language and sex. */
const formerVoices = [...OfficialVoiceList, ...AzureTTSVoiceList];

/** Of each language a man and a woman. */
export async function listVoices(): Promise<ServerVoice[]> {
  const voices = readEspeakVoices(await listOf("espeak-ng", "--voices"));
  const firsts = voices.filter(
    ({ language }, at) => voices.findIndex((other) => other.language === language) === at,
  );
  return firsts.flatMap(({ tag, name, language }) =>
    ["female", "male"].map((gender) => ({
      name: `espeak-${gender}-${tag}`,
      gender,
      displayName: name,
      locale: language,
    })),
  );
}

/** A WAV file. */
export async function speak(
  { text, language, voice, speed, pitch }: Speech,
  gone: AbortSignal,
): Promise<Buffer> {
  const spoken = readEspeakVoices(await listOf("espeak-ng", "--voices")).map(({ tag }) => tag);
  const [, ownGender, ownTag = ""] = /^espeak-(female|male)-(.+)$/.exec(voice) ?? [];
  const former = formerVoices.find(({ name }) => name === voice);
  const found = [ownTag, former?.locale ?? "", language]
    .flatMap((tag) => [tag.toLowerCase(), tag.toLowerCase().replace(/[-_].*/, "")])
    .map((tag) => espeakNames.get(tag) ?? tag)
    .find((tag) => spoken.includes(tag));
  if (!found) throw new Refusal(400, "The server has no voice for this language.");
  const isWoman = (ownGender ?? former?.gender) === "female";
  const within = (value: number, least: number, most: number) =>
    String(Math.round(Math.min(most, Math.max(least, value))));
  const options = ["-v", isWoman ? `${found}+f3` : found, "-s", within(175 * speed, 80, 700)];
  options.push("-p", within(50 * pitch, 0, 99), "-b", "1", "--stdin", "--stdout");
  // Two brackets would begin the program's own notation for sounds.
  const sound = await run("espeak-ng", options, `${text.replace(/\[\[|\p{Cc}/gu, " ")} \n`, gone);
  // Written to a pipe, the head does not know the length; players need it.
  sound.writeUInt32LE(sound.length - 8, 4);
  sound.writeUInt32LE(sound.length - 44, 40);
  return sound;
}

/** In all languages that are installed. */
export async function recognise(picture: Buffer, gone: AbortSignal): Promise<string> {
  // Tesseract takes anything that is no picture for a list of files and addresses to read.
  if (
    !/^(89504e470d0a1a0a|ffd8ff|52494646.{8}57454250)/.test(picture.toString("hex", 0, 12)) ||
    picture.length < 12
  ) {
    throw new Refusal(400, "This is not a PNG, JPEG or WebP picture.");
  }
  const languages = (await listOf("tesseract", "--list-langs")).filter((name) => name !== "osd");
  return (await run("tesseract", ["stdin", "stdout", "-l", languages.join("+")], picture, gone))
    .toString()
    .trim();
}

const lists = new Map<string, string[]>();

/** The lines below a listing's heading. */
async function listOf(program: string, option: string): Promise<string[]> {
  const lines =
    lists.get(program) ??
    (await run(program, [option], ""))
      .toString()
      .trim()
      .split(/\s*\n\s*/)
      .slice(1);
  lists.set(program, lines);
  return lines;
}

const MOST_WAITING = 64;
const waiting: (() => void)[] = [];
let free = Math.max(1, availableParallelism() - 1);

async function run(
  program: string,
  options: string[],
  input: string | Buffer,
  signal?: AbortSignal,
): Promise<Buffer> {
  if (waiting.length >= MOST_WAITING) throw new Refusal(503, "The server is busy. Try again in a moment.");
  if (free > 0) free -= 1;
  else await new Promise<void>((start) => waiting.push(start));
  try {
    return await new Promise((resolve, reject) => {
      const env = { ...process.env, OMP_THREAD_LIMIT: "1" };
      const limits = { encoding: "buffer", timeout: 90_000, maxBuffer: 64 * MB, signal, env } as const;
      const child = execFile(program, options, limits, (error, output) => {
        if (!error) resolve(output);
        else if (isMissingFile(error))
          reject(notSetUp("The program {{program}} is not installed on this server.", { program }));
        else
          reject(new Refusal(500, "The server's program {{program}} has failed.", { values: { program } }));
      });
      // It may end before it has read everything; its status tells.
      child.stdin?.on("error", () => {}).end(input);
    });
  } finally {
    const next = waiting.shift();
    if (next) next();
    else free += 1;
  }
}
