// Every speech service by its key. A new one is a module, a row here and one in the catalogue.

import type { VoiceKey } from "../catalogue";
import { azure } from "./azure";
import { elevenlabs } from "./elevenlabs";
import { grok } from "./grok";
import { mimo } from "./mimo";
import { minimax } from "./minimax";
import { openai } from "./openai";
import { polly } from "./polly";
import { qwen } from "./qwen";
import type { VoiceService } from "./voiceService";
import { volcengine } from "./volcengine";
import { zhipu } from "./zhipu";

export const voiceServices: Record<VoiceKey, VoiceService> = {
  "azure-tts-voice-plugin": azure,
  "amazon-polly-voice-plugin": polly,
  "minimax-tts-voice-plugin": minimax,
  "openai-tts-voice-plugin": openai,
  "qwen-tts-voice-plugin": qwen,
  "zhipu-tts-voice-plugin": zhipu,
  "elevenlabs-tts-voice-plugin": elevenlabs,
  "grok-tts-voice-plugin": grok,
  "mimo-tts-voice-plugin": mimo,
  "volcengine-tts-voice-plugin": volcengine,
};
