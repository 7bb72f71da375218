// The times in HTTP's headers, which a phone's `Date.parse` does not read.

const FORM = /^\w{3}, (\d\d) (\w{3}) (\d{4}) (\d\d:\d\d:\d\d) GMT$/;
const MONTHS = "JanFebMarAprMayJunJulAugSepOctNovDec";

/** "Sun, 06 Nov 1994 08:49:37 GMT" as milliseconds since 1970; NaN for anything else. */
export function httpTimeOf(text: string): number {
  const [, day, name = "", year, time] = FORM.exec(text.trim()) ?? [];
  const month = String(MONTHS.indexOf(name) / 3 + 1).padStart(2, "0");
  return Date.parse(`${year}-${month}-${day}T${time}Z`);
}
