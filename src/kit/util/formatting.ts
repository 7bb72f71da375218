// Formats sizes, dates and versions for display.

export const GIGABYTE = 1_073_741_824;
const megabyte = 1_048_576;

export function formatFileSize(bytes: number): string {
  return bytes >= GIGABYTE ? `${(bytes / GIGABYTE).toFixed(1)}GB` : `${Math.round(bytes / megabyte)}MB`;
}

export function formatBookSize(bytes: number): string {
  return bytes > megabyte ? `${(bytes / megabyte).toFixed(2)} Mb` : `${Math.trunc(bytes / 1024)} Kb`;
}

/** The date in the device's locale. */
export function formatTimestamp(milliseconds: number | string | null | undefined): string {
  return milliseconds ? new Date(Number(milliseconds)).toLocaleDateString() : "";
}

/** Shortens a text that starts with a full date to that date; other texts are returned unchanged. */
export function formatDateToDay(value: string | number | null | undefined): string {
  const text = value ? String(value) : "";
  const date = /^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})/.exec(text);
  if (!date) return text;
  const [, year, month = "", day = ""] = date;
  return `${year}-${month.padStart(2, "0")}-${day.padStart(2, "0")}`;
}

const monthsEN = ["Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"];
const monthsCN = [
  "一月",
  "二月",
  "三月",
  "四月",
  "五月",
  "六月",
  "七月",
  "八月",
  "九月",
  "十月",
  "十一月",
  "十二月",
];

/** The month's name. January is month 0. */
export function getMonthByLang(month: number, lang: string): string {
  return (lang === "zh" ? monthsCN : monthsEN)[month] ?? "";
}

/**
 * Returns 1 if the first version is newer, -1 if it is older, 0 if they are equal. Missing or non-numeric parts count
 * as 0.
 */
export function compareVersions(first: string, second: string): -1 | 0 | 1 {
  const [a, b] = [first, second].map((version) => version.split(".").map((part) => Number(part) || 0));
  for (let at = 0; at < Math.max(a?.length ?? 0, b?.length ?? 0); at++) {
    const difference = (a?.[at] ?? 0) - (b?.[at] ?? 0);
    if (difference !== 0) return difference > 0 ? 1 : -1;
  }
  return 0;
}
