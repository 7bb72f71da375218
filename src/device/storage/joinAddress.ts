import { DeviceError } from "../deviceError";

/** The address of something below a folder; names may hold any character. */
export function joinAddress(folder: string, ...names: string[]): string {
  const isPlain = (name: string) => name !== "" && name !== "." && name !== ".." && !/[/\\\0]/.test(name);
  const wrong = names.find((name) => !isPlain(name));
  if (wrong !== undefined) throw new DeviceError({ code: "denied", message: `Not a file name: ${wrong}` });
  return folder.replace(/\/$/, "") + names.map((name) => `/${encodeURIComponent(name)}`).join("");
}
