// Parses the dates in HTTP headers, which `Date.parse` does not support on phones.

const FORM = /^\w{3}, (\d\d) (\w{3}) (\d{4}) (\d\d:\d\d:\d\d) GMT$/;
const MONTHS = "JanFebMarAprMayJunJulAugSepOctNovDec";

/** Converts "Sun, 06 Nov 1994 08:49:37 GMT" to milliseconds since 1970; NaN for any other format. */
export function parseHttpTime(text: string): number {
  const [, day, name = "", year, time] = FORM.exec(text.trim()) ?? [];
  const month = String(MONTHS.indexOf(name) / 3 + 1).padStart(2, "0");
  return Date.parse(`${year}-${month}-${day}T${time}Z`);
}
