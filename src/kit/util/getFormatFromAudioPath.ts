const formats = ["wav", "ogg", "flac", "aac"];

/** The sound format that a path names. */
export function getFormatFromAudioPath(path: string): string {
  return formats.find((format) => path.includes(`.${format}`)) ?? "mp3";
}
