const formats = ["wav", "ogg", "flac", "aac"];

/** The audio format, from a path's file extension. */
export function getFormatFromAudioPath(path: string): string {
  return formats.find((format) => path.includes(`.${format}`)) ?? "mp3";
}
