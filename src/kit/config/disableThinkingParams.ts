// Request parameters that turn off a chat model's reasoning ("thinking"), so that it answers faster.

const noThinking = { thinking: { type: "disabled" } } as const;
const notEnabled = { enable_thinking: false } as const;
const noEffort = { reasoning_effort: "none" } as const;

/**
 * Providers with the same switch share one object, so callers must copy these parameters before
 * changing them.
 */
const paramsOf = new Map<string, Readonly<Record<string, unknown>>>([
  ["anthropic", noThinking],
  ["zhipu", noThinking],
  ["doubao", noThinking],
  ["moonshot", noThinking],
  ["deepseek", noThinking],
  ["minimax", noThinking],
  ["minimaxi", noThinking],
  ["qwen", notEnabled],
  ["hunyuan", notEnabled],
  ["siliconflow", notEnabled],
  ["siliconflowglobal", notEnabled],
  ["infini", notEnabled],
  ["sensenova", noEffort],
  ["openai", noEffort],
  ["ollama", { think: false }],
]);

/**
 * A provider without an entry gets an empty object, so the result can be merged without a check:
 * "qwen" gives enable_thinking false, "mistral" gives nothing.
 */
export function getDisableThinkingParams(providerId: string): Readonly<Record<string, unknown>> {
  return paramsOf.get(providerId) ?? {};
}
