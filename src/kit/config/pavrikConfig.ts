// The kit's configuration tables under one name. Nothing changes them: who needs a variant takes a copy.
// A module that reads a single table imports that table instead.

import { AiProviderList, DefaultPrompts } from "./aiProviders";
import { CloudConfig, CloudMode, ThirdpartyConfig } from "./cloudConfig";
import { CloudDictList } from "./cloudDictList";
import { ContentRegxConfig } from "./contentRegxConfig";
import { ConvertLangMap } from "./convertLangMap";
import { HighlightPresetColors, HighlightStyleTypes } from "./highlightPresets";
import { DriveAuthRequest, DriveDiscovery, LoginAuthRequest, LoginDiscovery } from "./oauthConfig";
import { PresetThemeList } from "./presetThemeList";
import { StyleKeys } from "./styleKeys";
import { AzureTTSVoiceList, OfficialVoiceList } from "./voices/serverVoices";
import { SpeechList } from "./voices/speechList";

export const PavrikConfig = {
  CloudMode,
  CloudConfig,
  ConvertLangMap,
  ContentRegxConfig,
  StyleKeys,
  ThirdpartyConfig,
  LoginAuthRequest,
  LoginDiscovery,
  DriveAuthRequest,
  DriveDiscovery,
  HighlightStyleTypes,
  HighlightPresetColors,
  PresetThemeList,
  CloudDictList,
  AiProviderList,
  DefaultPrompts,
  SpeechList,
  OfficialVoiceList,
  AzureTTSVoiceList,
} as const;
