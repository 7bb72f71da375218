// Small checks on texts: language, surrounding punctuation, rate limits.

function count(text: string, characters: RegExp): number {
  return text.match(characters)?.length ?? 0;
}

/**
 * Guesses the language from the proportion of each script. Chinese punctuation counts as Chinese, so Japanese text with
 * few kana is detected as Chinese.
 */
export function detectLocalLanguage(text: string): "zh" | "ja" | "ko" | "en" {
  const chinese = count(text, /[\u4E00-\u9FFF\u3000-\u303F\uF900-\uFAFF]/g);
  const japanese = count(text, /[\u3040-\u309F\u30A0-\u30FF]/g);
  const korean = count(text, /[\uAC00-\uD7AF\u1100-\u11FF]/g);
  if (!text || (chinese + japanese + korean) / text.length <= 0.3) return "en";
  if (chinese >= japanese && chinese >= korean) return "zh";
  return japanese >= korean ? "ja" : "ko";
}

/** Removes everything before the first and after the last letter or digit. */
export function trimSpecialCharacters(text: string): string {
  return text.replace(/^[^\p{L}\p{N}]+/u, "").replace(/(?<=[\p{L}\p{N}])[^\p{L}\p{N}]+$/u, "");
}

const limitMessages = ["You have reached the daily limit", "您已达到今日使用上限", "您已達到今日使用上限"];

/** Whether a service's answer says that the daily quota is used up. Do not cache such an answer. */
export function isRateLimitedResult(text: string | null | undefined): boolean {
  return !!text && limitMessages.some((message) => text.includes(message));
}
