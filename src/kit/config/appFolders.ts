// The folders whose files count as the app's storage use.

export const APP_DOCUMENT_DIR_WHITELIST = [
  "book",
  "config",
  "cover",
  "package",
  "font",
  "temp",
  "background",
  "website",
  "tts",
] as const;

export const APP_CACHE_DIR_WHITELIST = ["temp", "backup", "restore"] as const;
