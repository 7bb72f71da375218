// All configuration tables in one object, for programs that use the kit without knowing its folders. They are read-only:
// copy a table to change it. The app itself imports each from its own module.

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
