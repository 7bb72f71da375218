// The user's own AI models, and the three tasks that each have one of them and a prompt. The records are synced; their
// keys stay in the secure store.

import { AiProviderList, DefaultPrompts } from "@/kit/config/aiProviders";
import { createKey } from "@/kit/records/recordKey";
import { ConfigService } from "@/kit/settings/configService";
import { deleteSecrets, joinSecrets, splitSecrets, storeSecrets } from "@/kit/settings/secretFields";
import { setting } from "@/kit/settings/setting";
import { dig, textAt } from "@/kit/util/dig";
import { parseJson } from "@/kit/util/json";
import { urlBelow } from "@/kit/util/serverAddress";
import { translateIfKnown } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { DatabaseService } from "@/services/records/databaseService";
import { TokenService } from "@/services/tokenService";

const GROUP = "aiModelConfig";

export interface AiModelRecord {
  key: string;
  displayName: string;
  /** Other devices may have written it as JSON text: see `parseConfig`. */
  config: unknown;
}

export interface AiModel {
  providerId: string;
  endpoint: string;
  modelName: string;
  modelId: string;
  apiKey: string;
}

export type AiTask = keyof typeof DefaultPrompts;

export const aiTasks = ["aiTranslate", "aiDict", "aiAssistance"] as const;

/** Shown when a task has no model assigned. */
export const noModelTexts: Record<AiTask, TextKey> = {
  aiTranslate: "Please set up your custom AI translation model",
  aiDict: "Please set up your custom AI dictionary model",
  aiAssistance: "Please set up your custom AI assistance model",
};

export function listModels(): AiModelRecord[] {
  return Object.values(ConfigService.getAllObjectConfig(GROUP))
    .map((stored) => ({
      key: textAt(stored, "key"),
      displayName: textAt(stored, "displayName"),
      config: dig(stored, "config"),
    }))
    .filter(({ key }) => key);
}

export const modelOfTask = (task: AiTask) => listModels().find(({ key }) => key === setting(`${task}Model`));

export function parseConfig({ config }: Pick<AiModelRecord, "config">): object | null {
  const parsed = typeof config === "string" ? parseJson(config) : config;
  return typeof parsed === "object" ? parsed : null;
}

/** Includes the API key. Null when the record cannot be parsed. */
export async function readModel(record: AiModelRecord): Promise<AiModel | null> {
  const plain = parseConfig(record);
  if (!plain) return null;
  const config = await joinSecrets(TokenService, GROUP, record.key, plain);
  return {
    providerId: textAt(config, "providerId") || "custom",
    endpoint: textAt(config, "endpoint"),
    modelName: textAt(config, "modelName") || record.displayName,
    modelId: textAt(config, "modelId"),
    apiKey: textAt(config, "apiKey"),
  };
}

export function saveModel(model: AiModel, key = createKey()): Promise<void> {
  const providerName = AiProviderList.find(({ id }) => id === model.providerId)?.name ?? "Custom";
  return store(key, model.modelName, { ...model, providerId: model.providerId || "custom", providerName });
}

export async function deleteModel(key: string): Promise<void> {
  await deleteSecrets(TokenService, GROUP, key);
  ConfigService.deleteObjectConfig(key, GROUP);
  for (const task of aiTasks) {
    if (setting(`${task}Model`) === key) ConfigService.setReaderConfig(`${task}Model`, "");
  }
}

/** Earlier versions kept models among the plugins, and keys in the records. */
export async function migrateAiModels(): Promise<void> {
  try {
    for (const row of await DatabaseService.getAllRecords("plugins")) {
      const config = row.type === "ai" && parseConfig(row);
      if (!config) continue;
      await store(row.key, row.displayName, config);
      await DatabaseService.deleteRecord(row.key, "plugins");
    }
    for (const record of listModels()) {
      const config = parseConfig(record);
      if (config && textAt(config, "apiKey")) await store(record.key, record.displayName, config);
    }
  } catch (error) {
    console.warn("The AI models of an earlier version were not taken over", error);
  }
}

async function store(key: string, displayName: string, config: object): Promise<void> {
  const { plain, secrets } = splitSecrets(GROUP, config);
  await storeSecrets(TokenService, GROUP, key, plain, secrets);
  ConfigService.editObjectConfig(key, { key, displayName, config: plain }, GROUP);
}

/** Where a service of the model's server lies. An address without a path gets the provider's usual one. */
export function modelUrl(
  { providerId, endpoint }: Pick<AiModel, "providerId" | "endpoint">,
  service: "/chat/completions" | "/models",
): string {
  const provider = AiProviderList.find(({ id }) => id === providerId);
  const usual = provider?.defaultEndpoint;
  const home = usual ? usual.replace(/^\w+:\/\/[^/]+/, "") : (provider?.home ?? "/v1");
  return urlBelow(endpoint || usual || "", service, home);
}

/** The provider's name, or the server's address for a custom model. */
export function serverName({ providerId, endpoint }: Pick<AiModel, "providerId" | "endpoint">): string {
  const provider = AiProviderList.find(({ id }) => id === providerId && id !== "custom");
  return provider ? translateIfKnown(provider.name) : endpoint.replace(/^\w+:\/\//, "").replace(/\/.*/, "");
}

export const promptOf = (task: AiTask): string => setting(`${task}Prompt`) || DefaultPrompts[task];

/** Fills each placeholder once. Placeholders inside the inserted values are left alone. */
export function fillPrompt(task: AiTask, values: Readonly<Record<string, string>>): string {
  const open = new Map(Object.entries(values));
  return promptOf(task).replace(/\{(\w+)\}/g, (placeholder, name: string) => {
    const value = open.get(name) ?? placeholder;
    open.delete(name);
    return value;
  });
}
