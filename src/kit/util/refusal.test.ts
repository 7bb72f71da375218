// What services answer when they refuse, by their public documentation.

import { expect, it } from "vitest";
import { Refusal, type RefusalReason, reasonOf } from "./refusal";

const noCredit = {
  error: {
    message: "You exceeded your current quota, please check your plan and billing details.",
    type: "insufficient_quota",
    param: null,
    code: "insufficient_quota",
  },
};
const googleLimit = (quotaId: string) => ({
  error: {
    code: 429,
    message:
      "You exceeded your current quota, please check your plan and billing details. For more information on this error, head to: https://ai.google.dev/gemini-api/docs/rate-limits.",
    status: "RESOURCE_EXHAUSTED",
    details: [{ violations: [{ quotaId }] }],
  },
});

const replies: [RefusalReason, service: string, status: number | string, said: unknown][] = [
  ["quota", "OpenAI", 429, noCredit],
  ["quota", "Perplexity", 401, noCredit],
  [
    "quota",
    "ElevenLabs",
    401,
    { detail: { status: "quota_exceeded", message: "This request exceeds your quota of 10000." } },
  ],
  ["quota", "Google", 429, googleLimit("GenerateRequestsPerDayPerProjectPerModel-FreeTier")],
  ["quota", "Google Translate", 403, { error: { message: "Daily Limit Exceeded" } }],
  ["quota", "Anthropic", 400, { error: { message: "Your credit balance is too low to access the API." } }],
  ["quota", "xAI", 403, { error: "Your newly created team doesn't have any credits yet." }],
  ["quota", "SiliconFlow", 403, { code: 30001, message: "Sorry, your account balance is insufficient" }],
  ["quota", "Zhipu", 429, { error: { code: "1113", message: "余额不足或无可用资源包,请充值。" } }],
  ["quota", "Qwen", 400, { code: "Arrearage", message: "Access denied, please make sure..." }],
  ["quota", "Qwen", 429, { code: "Throttling.AllocationQuota", message: "Free allocated quota exceeded." }],
  ["quota", "Moonshot", 429, { error: { type: "exceeded_current_quota_error", message: "" } }],
  [
    "quota",
    "Azure Translator",
    403,
    { error: { code: 403001, message: "The subscription has exceeded its free quota." } },
  ],
  ["quota", "Azure Speech", 403, "Out of call volume quota. Quota will be replenished in 3.02:24:43."],
  ["quota", "Volcengine", 403, { message: "quota exceeded for types: characters_lifetime" }],
  ["quota", "Tencent", "FailedOperation.NoFreeAmount", "FailedOperation.NoFreeAmount"],
  ["quota", "DeepL", 456, "Quota exceeded"],
  ["quota", "Youdao", "401", ""],
  ["quota", "Baidu", "54004", "Please recharge"],
  ["quota", "MiniMax", "1008", "insufficient balance"],
  [
    "busy",
    "OpenAI",
    429,
    {
      error: {
        message:
          "Rate limit reached for gpt-4o on requests per min. Limit: 3 / min. You can increase your limit at https://platform.openai.com/account/billing.",
        code: "rate_limit_exceeded",
      },
    },
  ],
  ["busy", "Google", 429, googleLimit("GenerateRequestsPerMinutePerProjectPerModel-FreeTier")],
  ["busy", "Google Translate", 403, { error: { message: "User Rate Limit Exceeded" } }],
  ["busy", "Volcengine", 403, { message: "quota exceeded for types: concurrency" }],
  ["busy", "ElevenLabs", 429, { detail: { status: "too_many_concurrent_requests" } }],
  ["busy", "Amazon", 400, { __type: "ThrottlingException", message: "Rate exceeded" }],
  ["busy", "Baidu", "54003", "Invalid Access Limit"],
  ["busy", "Tencent", "LimitExceeded", "LimitExceeded.LimitedAccessFrequency"],
  [
    "login",
    "OpenAI",
    401,
    { error: { message: "Incorrect API key provided: ***.", code: "invalid_api_key" } },
  ],
  ["login", "Google", 400, { error: { message: "API key not valid. Please pass a valid API key." } }],
  ["login", "Google", 400, { error: { message: "API key expired. Please renew the API key." } }],
  ["login", "LibreTranslate", 400, { error: "Please contact the server operator to get an API key" }],
  ["login", "Amazon", 400, { __type: "UnrecognizedClientException" }],
  ["login", "Alibaba Cloud", 404, { Code: "InvalidAccessKeyId.NotFound" }],
  ["login", "Tencent", "AuthFailure.SignatureFailure", "AuthFailure.SignatureFailure"],
  ["login", "MiniMax", "1004", "login fail: Please carry the API secret key"],
  ["region", "OpenAI", 403, { error: { code: "unsupported_country_region_territory" } }],
  ["region", "Google", 400, { error: { message: "User location is not supported for the API use." } }],
  ["tooLong", "OpenAI", 400, { error: { code: "context_length_exceeded" } }],
  ["tooLong", "Amazon", 400, { __type: "TextSizeLimitExceededException" }],
  ["tooLong", "DeepL", 413, ""],
  ["tooLong", "LibreTranslate", 400, { error: "Invalid request: request (12000) exceeds text limit (5000)" }],
  [
    "tooLong",
    "Groq",
    413,
    {
      error: {
        message: "Request too large for model `small` on tokens per minute (TPM): Limit 6000, Requested 9000",
      },
    },
  ],
  ["tooLong", "llama.cpp", 400, { error: { message: "the request exceeds the available context size" } }],
  ["outOfOrder", "a proxy", 502, "<html>"],
  ["outOfOrder", "Tencent", "InternalError.RequestFailed", "InternalError.RequestFailed"],
  ["missing", "a website", 200, "<!DOCTYPE html><title>Plans and billing</title>"],
  ["model", "Ollama", 404, { error: "model 'llama3' not found" }],
  [
    "model",
    "OpenAI",
    404,
    { error: { message: "The model `gpt-9` does not exist or you do not have access to it." } },
  ],
  ["model", "OpenRouter", 400, { error: { message: "small/one is not a valid model ID" } }],
  ["model", "DeepSeek", 400, { error: { message: "Model Not Exist" } }],
  ["model", "Anthropic", 404, { error: { type: "not_found_error", message: "model: claude-9" } }],
  ["missing", "another server without SiYuan's code", "", "SiYuan list notebooks error: "],
  ["missing", "another server", 404, { error: "404 page not found" }],
  [
    "inactive",
    "Google Translate",
    403,
    { error: { errors: [{ reason: "accessNotConfigured" }], status: "PERMISSION_DENIED" } },
  ],
  ["inactive", "Tencent", "FailedOperation.UserNotRegistered", "FailedOperation.UserNotRegistered"],
  ["inactive", "Baidu", "58002", "SERVICE CLOSED"],
  ["inactive", "Volcengine", 403, { header: { message: "requested resource not granted" } }],
  ["inactive", "Qwen", 403, { code: "AccessDenied.Unpurchased", message: "Access to model denied." }],
  ["inactive", "Alibaba Cloud", "10010", "账号没有开通服务"],
  ["other", "ElevenLabs", 400, { detail: { status: "invalid_speed" } }],
];

it.each(replies)("takes for %s what %s answers with %s", (reason, _service, status, said) => {
  const text = typeof said === "string" ? said : JSON.stringify(said);
  expect(reasonOf(new Refusal("", status, text))).toBe(reason);
});
