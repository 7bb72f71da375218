// What `espeak-ng --voices` lists, below its heading.

export interface EspeakVoice {
  /** As the program takes it. */
  tag: string;
  file: string;
  name: string;
  /** As the app names it: "en-gb-scotland" is listed under "en-GB". */
  language: string;
}

export function readEspeakVoices(lines: readonly string[]): EspeakVoice[] {
  return lines.map((line) => {
    const [, tag = "", , name = "", file = ""] = line.trim().split(/\s+/);
    return { tag, file, name: `eSpeak ${name.replaceAll("_", " ").trim()}`, language: languageOf(tag) };
  });
}

function languageOf(tag: string): string {
  const [language = "", region = ""] = tag.split("-");
  if (language === "cmn") return "zh-CN";
  return region.length === 2 ? `${language}-${region.toUpperCase()}` : language;
}
