/**
 * Gives TypeScript callers the shape of what the build script returns.
 */
export function buildEngine(options?: { minify?: boolean }): Promise<{
  script: string;
  pages: Record<string, Uint8Array>;
  archive: Uint8Array;
  version: string;
}>;
