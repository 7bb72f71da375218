// The AI providers that users can add a model from, and the default prompts for such a model.

export interface AiProvider {
  /**
   * Unique in the list, and also the key by which getDisableThinkingParams finds a provider's
   * parameters. Renaming an id in one place alone raises no error: the lookup then falls back to
   * an empty object, and the model keeps its reasoning on.
   */
  id: string;
  /** Translated where the catalogues have it. */
  name: string;
  /** Base URL of the provider's OpenAI-compatible API; empty if the user has to enter it. */
  defaultEndpoint: string;
  /** URL of the provider's model list; empty if there is none. */
  modelsEndpoint: string;
  /**
   * Either true or left out. Test it for truthiness, because a comparison with false matches no
   * row.
   */
  isCNAvailable?: true;
  /** The path that an entered address without one gets, where there is no default endpoint. */
  home?: string;
  /** The request header that carries the API key. If missing, the key is sent as a bearer token. */
  authType?: "x-api-key";
}

/**
 * Builds one row from its base URL. What `more` holds is spread last and so replaces derived
 * values: Perplexity's model list is under /v1/models although its base has no /v1, so its row
 * passes modelsEndpoint itself.
 */
function provider(id: string, name: string, base: string, more?: Partial<AiProvider>): AiProvider {
  // The `base &&` keeps an empty base empty. Without it, "custom" would get "/models" as its model
  // list instead of the empty string that means there is none. A base must not end in a slash: one
  // that ends in /v1 becomes /v1/models, but /v1/ would give /v1//models.
  return { id, name, defaultEndpoint: base, modelsEndpoint: base && `${base}/models`, ...more };
}

/**
 * `as const` keeps the value's type as the literal true. Without it the type widens to boolean,
 * which the isCNAvailable field does not accept. The rows can share this object because provider()
 * copies its property into each of them.
 */
const inChina = { isCNAvailable: true } as const;

/**
 * Three rows have no base URL, so the user has to enter an address: "custom", "azure" and
 * "aws_bedrock". The last two also give a `home` path for an address entered without one. MiniMax
 * and SiliconFlow have two rows each because their hosts differ, and in each pair just one row is
 * marked as available in China. Anthropic's is the one row that sends its key in the x-api-key
 * header.
 */
export const AiProviderList: readonly AiProvider[] = [
  provider("custom", "Custom model", "", inChina),
  provider("openai", "OpenAI", "https://api.openai.com/v1"),
  provider("anthropic", "Anthropic", "https://api.anthropic.com/v1", { authType: "x-api-key" }),
  provider("google", "Google Gemini", "https://generativelanguage.googleapis.com/v1beta/openai"),
  provider("deepseek", "DeepSeek", "https://api.deepseek.com/v1", inChina),
  provider("mistral", "Mistral AI", "https://api.mistral.ai/v1"),
  provider("cohere", "Cohere", "https://api.cohere.ai/compatibility/v1"),
  provider("groq", "Groq", "https://api.groq.com/openai/v1"),
  provider("together", "Together AI", "https://api.together.xyz/v1"),
  provider("fireworks", "Fireworks AI", "https://api.fireworks.ai/inference/v1"),
  provider("perplexity", "Perplexity", "https://api.perplexity.ai", {
    modelsEndpoint: "https://api.perplexity.ai/v1/models",
  }),
  provider("openrouter", "OpenRouter", "https://openrouter.ai/api/v1"),
  provider("ai21", "AI21 Labs", "https://api.ai21.com/studio/v1"),
  provider("xai", "xAI (Grok)", "https://api.x.ai/v1"),
  provider("sambanova", "SambaNova", "https://api.sambanova.ai/v1"),
  provider("cerebras", "Cerebras", "https://api.cerebras.ai/v1"),
  provider("hyperbolic", "Hyperbolic", "https://api.hyperbolic.xyz/v1"),
  provider("novita", "Novita AI", "https://api.novita.ai/openai"),
  provider("lepton", "Lepton AI", "https://api.lepton.ai/api/v1"),
  provider("deepinfra", "DeepInfra", "https://api.deepinfra.com/v1/openai"),
  provider("replicate", "Replicate", "https://api.replicate.com/v1"),
  provider("zhipu", "Zhipu AI (智谱)", "https://open.bigmodel.cn/api/paas/v4", inChina),
  provider("qwen", "Alibaba Qwen (通义千问)", "https://dashscope.aliyuncs.com/compatible-mode/v1", inChina),
  provider("moonshot", "Moonshot (月之暗面)", "https://api.moonshot.cn/v1", inChina),
  provider("baidu", "Baidu ERNIE (文心一言)", "https://qianfan.baidubce.com/v2", inChina),
  provider("doubao", "Volcengine Doubao (豆包)", "https://ark.cn-beijing.volces.com/api/v3", inChina),
  provider("spark", "iFlytek Spark (讯飞星火)", "https://spark-api-open.xf-yun.com/v1", inChina),
  provider("hunyuan", "Tencent Hunyuan (腾讯混元)", "https://api.hunyuan.cloud.tencent.com/v1", inChina),
  provider("minimaxi", "MiniMax (国内版)", "https://api.minimaxi.com/v1", inChina),
  provider("minimax", "MiniMax (国际版)", "https://api.minimax.io/v1"),
  provider("baichuan", "Baichuan (百川)", "https://api.baichuan-ai.com/v1", inChina),
  provider("stepfun", "StepFun (阶跃星辰)", "https://api.stepfun.com/v1", inChina),
  provider("lingyi", "Lingyiwanwu (零一万物)", "https://api.lingyiwanwu.com/v1", inChina),
  provider("siliconflow", "SiliconFlow (硅基流动)", "https://api.siliconflow.cn/v1", inChina),
  provider("siliconflowglobal", "SiliconFlow (国际版)", "https://api.siliconflow.com/v1"),
  provider("sensenova", "SenseNova (日日新)", "https://token.sensenova.cn/v1", inChina),
  provider("infini", "Infini AI (无问芯穹)", "https://cloud.infini-ai.com/maas/v1", inChina),
  provider("ollama", "Ollama (Local)", "http://localhost:11434/v1", inChina),
  provider("lmstudio", "LM Studio (Local)", "http://localhost:1234/v1", inChina),
  provider("vllm", "vLLM (Local)", "http://localhost:8000/v1", inChina),
  provider("azure", "Azure OpenAI", "", { home: "/openai/v1" }),
  provider("aws_bedrock", "AWS Bedrock", "", { home: "/openai/v1" }),
];

/**
 * The names in braces are plain text here, and whoever sends a prompt has to replace them first,
 * or the model receives them literally. Each prompt has its own set: aiTranslate needs {from},
 * {to} and {text}, aiDict needs {word} and {to}, and aiAssistance needs {text} alone.
 */
export const DefaultPrompts = {
  aiTranslate:
    "You are a professional translator. Translate the following text from {from} to {to}. Only return the translated text, no explanations.\n\nText: {text}",
  aiDict:
    "You are a professional dictionary assistant. Analyze the word or phrase: {word}\nProvide a comprehensive explanation including pronunciation, definitions, example sentences, and usage notes using {to} as the target language. ",
  aiAssistance:
    "You are a helpful reading assistant. The user is reading a book. Here is the context:\n{text}\n\nAnswer the user's question concisely and helpfully, and reply with the same language.",
} as const;
