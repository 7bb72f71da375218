declare module "hyphen" {
  /** Answers a text with the hyphen character wherever a word may be divided. */
  export default function createHyphenator(
    patterns: unknown,
    options?: { hyphenChar?: string; minWordLength?: number },
  ): (text: string) => string;
}
