/** The reasons to choose from when a user reports an AI answer. */
export const REPORT_REASONS = [
  "Inaccurate or misleading information",
  "Inappropriate or offensive content",
  "Irrelevant or off-topic response",
  "Privacy concern",
  "Other",
] as const;
