// Where a service is found unless the user names another address.

import { urlBelow } from "@/kit/util/serverAddress";

export const serviceAddresses = {
  libre: "http://127.0.0.1:5000/translate",
  ollama: "http://127.0.0.1:11434/api/generate",
  azure: "https://api.cognitive.microsofttranslator.com",
  volcengine: "translate.volcengineapi.com",
  caiyun: "https://api.interpreter.caiyunai.com/v1/translator",
  google: "https://translation.googleapis.com/language/translate/v2",
  youdao: "https://openapi.youdao.com/api",
  youdaoLlm: "https://openapi.youdao.com/proxy/http/llm-trans",
  aliyun: "https://mt.cn-hangzhou.aliyuncs.com/",
  minimax: "https://api.minimaxi.com",
  openai: "https://api.openai.com",
  qwen: "https://dashscope.aliyuncs.com/api/v1",
} as const;

/** For a field that holds a service's whole address: one without a path gets the usual one. */
export function endpointOf(service: keyof typeof serviceAddresses, typed = ""): string {
  const usual = serviceAddresses[service];
  return urlBelow(typed || usual, "", usual.replace(/^\w+:\/\/[^/]+/, ""));
}
