/*
 * Builds the text around a file's bytes, so that a sender can put the file between `before` and
 * `after` without reading it here; `type` names the same boundary for the request's header.
 */
import type { FileBody } from "./http";

/** The texts before and after a file that is the last part of a form. */
export function multipart({
  field,
  filename,
  type = "application/octet-stream",
  fields = {},
}: NonNullable<FileBody["form"]>): { type: string; before: string; after: string } {
  const boundary = `veldo${[Math.random(), Math.random()].map((part) => part.toString(36).slice(2)).join("")}`;
  // A quote or line break would end the name early: `a"b` becomes `"a%22b"`.
  const quoted = (text: string) => `"${text.replace(/["\r\n]/g, encodeURIComponent)}"`;
  const head = (name: string) => `--${boundary}\r\nContent-Disposition: form-data; name=${quoted(name)}`;
  const texts = Object.entries(fields).map(([name, value]) => `${head(name)}\r\n\r\n${value}\r\n`);
  return {
    type: `multipart/form-data; boundary=${boundary}`,
    before: `${texts.join("")}${head(field)}; filename=${quoted(filename)}\r\nContent-Type: ${type}\r\n\r\n`,
    after: `\r\n--${boundary}--\r\n`,
  };
}
