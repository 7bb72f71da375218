// Every reader setting: its key, its kind, and what it is while nothing sensible is stored. All are stored as texts.

export interface Setting<Value, Kind extends string = string> {
  kind: Kind;
  standard: Value;
  read: (stored: string) => Value;
}

const toggle = (standard: "yes" | "no"): Setting<"yes" | "no", "switch"> => ({
  kind: "switch",
  standard,
  read: (stored) => (stored === "yes" || stored === "no" ? stored : standard),
});
const off = toggle("no");
const on = toggle("yes");

const text = (standard = ""): Setting<string, "text"> => ({
  kind: "text",
  standard,
  read: (stored) => stored || standard,
});

/** Names something that the user has added or mixed, or holds the user's words. It goes when these do. */
const own = (standard = ""): Setting<string, "own"> => ({ ...text(standard), kind: "own" });

const number = (standard: number): Setting<number, "number"> => ({
  kind: "number",
  standard,
  read: (stored) => (stored.trim() && Number.isFinite(Number(stored)) ? Number(stored) : standard),
});

/** The first is the default. */
const choice = <Value extends string>(standard: Value, ...others: Value[]): Setting<Value, "choice"> => ({
  kind: "choice",
  standard,
  read: (stored) => others.find((value) => value === stored) ?? standard,
});

export const readerSettings = {
  // The app's look
  appSkin: choice("system", "light", "night"),
  isEnableEinkMode: off,
  isOSNight: off,
  lang: text(),
  lockOrientation: choice("system", "portrait", "landscape"),
  systemFont: own(),
  systemFontSize: number(1),
  theme: text("default"),

  // The app itself
  autoCleanCacheSize: number(1),
  hasReviewApp: off,
  ignoreWebViewVersion: off,
  isAllowNotification: off,
  isDisableCrashReport: off,
  latestVersion: text(),
  skipVersion: text(),
  updateChannel: text(),
  webViewVersion: text(),

  // Library and notes
  currentShelfIndex: number(0),
  bookDisplayMode: text("card"),
  bookSortCode: text(),
  isHideRecentBanner: off,
  isHideShelfBook: off,
  isOpenLastBook: off,
  isShowNote: on,
  isShowShelf: on,
  noteDisplayMode: text("card"),
  noteSortCode: text(),

  // Type and colours of a book
  backgroundColor: own(),
  backgroundImage: own(),
  bookLayout: choice("", "pavrik", "heti", "han", "typo", "tufte", "typebase"),
  codeHighlight: text(),
  convertChinese: choice("Default", "Simplified To Traditional", "Traditional To Simplified"),
  fontFamily: own(),
  fontSize: number(18),
  isBionic: off,
  isBold: off,
  isHyphenation: off,
  isIndent: off,
  isItalic: off,
  isMergeWord: off,
  isOrphanWidow: off,
  isOverwriteBackground: off,
  isOverwriteLink: off,
  isOverwriteText: off,
  isSeperateStyle: off,
  isShadow: off,
  isUnderline: off,
  letterSpacing: number(0),
  lineHeight: text(),
  margin: number(0),
  paraSpacing: number(0),
  subFontFamily: own(),
  /** The server's last reply about a font family; it is only kept. */
  fontInfo: text(),
  textAlign: text(),
  textColor: own(),
  textOrientation: choice("default", "horizontal", "vertical"),

  // The reader's screen
  brightness: number(30),
  footerMargin: number(20),
  isAutoBrightness: off,
  isCollapseToc: off,
  isDisableLock: off,
  isHideFooter: off,
  isHideHeader: off,
  isShowFloatingButtonAI: on,
  isShowFloatingButtonBookmark: on,
  isShowFloatingButtonExit: on,
  isShowFloatingButtonTTS: on,
  isShowNavBar: off,
  isShowStatusBar: off,
  isShowTotalPage: off,
  mobileMargin: number(0),
  originalSystemBrightness: text(),
  pageGap: number(60),
  systemBrightness: text(),

  // Moving through a book
  animation: choice("sliding", "mimical", "overlay", "none"),
  autoScrollRate: number(0.5),
  defaultTouch: text("1"),
  isAutoDoublePage: off,
  isParagraphMode: off,
  isReadingRuler: off,
  isSpeedReading: off,
  isTapToTurn: off,
  isVolumeKey: off,
  readerMode: choice("single", "double", "scroll"),
  readingRulerBackgroundOpacity: number(0.6),
  readingRulerLineHeight: number(3),
  revertDirection: off,
  speedReadingSpeed: number(300),
  touchControlA: choice("left", "center", "right"),
  touchControlB: choice("center", "left", "right"),
  touchControlC: choice("right", "left", "center"),

  // Selections and highlights
  isQuickHighlight: off,
  noteHighlight: text("background-#FEF3CD"),
  quickHighlightStyle: text("background-#f3a6a68c"),
  searchHighlight: text("background-#f3a6a68c"),
  selectAction: text(),
  ttsHighlight: text("background-#f3a6a68c"),

  // PDF and comics
  disablePDFAnnotation: off,
  disablePDFAntialiasing: off,
  enablePDFPage: off,
  enablePDFRTL: off,
  enablePDFSelectionOptimization: off,
  isKeepPDFBackground: off,
  isPDFHorizontal: off,
  isUseDefaultPdfViewer: off,
  paraSpacingValue: text("1.5"),
  pdfPageSpacing: number(10),
  pdfReaderMode: choice("scroll", "single", "double"),
  pdfSizeLimit: number(300),
  titleSizeValue: text("1.2"),

  // Read-aloud
  cacheChapterCount: number(15),
  isMultiRoleSpeech: off,
  isSetBatteryOptimizations: off,
  multiRoleChildEngine: own(),
  multiRoleChildVoice: own(),
  multiRoleFemaleEngine: own(),
  multiRoleFemaleVoice: own(),
  multiRoleMaleEngine: own(),
  multiRoleMaleVoice: own(),
  multiRoleNarratorEngine: own(),
  multiRoleNarratorVoice: own(),
  multiRoleVoiceLanguage: text(),
  multiRoleVoiceType: own("official-ai-voice-plugin"),
  speechEngine: own("system"),
  speechLanguage: own(),
  speechSpeed: number(1),
  speechVoice: own(),

  // Translation, dictionary and AI
  aiAssistanceModel: own(),
  aiAssistancePrompt: own(),
  aiDictModel: own(),
  aiDictPrompt: own(),
  aiTranslateModel: own(),
  aiTranslatePrompt: own(),
  currentChineseLevel: text(),
  currentEnglishLevel: text(),
  currentJapaneseLevel: text(),
  defaultAIAssistance: own(),
  defaultDictionary: own(),
  defaultTranslator: own(),
  dictSourceLang: text("auto"),
  dictTargetLang: text("auto"),
  fullTranslationMode: choice("no", "both", "target"),
  fullTranslationTarget: text(),
  isAIAnalyzeTitle: off,
  isAutoPronounce: off,
  isDisableAI: off,
  isEnableAIAssistance: off,
  isEnableDict: off,
  isEnableTrans: off,
  isManualScroll: off,
  pluginTransSource: text(),
  pluginTransTarget: text(),
  transSourceLang: text("Automatic"),
  transTargetLang: text(),

  // Sync
  autoOffline: off,
  disableAutoSync: off,
  hasShowAliyunWarning: off,
  hideSyncProgress: off,
  isEnableVeldoSync: off,
  isFirstSync: on,
  isKeepLocal: off,
  scheduledSyncInterval: number(0),

  // Outside services
  isEnableAnkiSync: off,
  isEnableEudicSync: off,
  isEnableImaSync: off,
  isEnableKoReaderSync: off,
  isEnableMaiMemoSync: off,
  isEnableNotionSync: off,
  isEnableReadwiseSync: off,
  isEnableSiYuanSync: off,
  isEnableYuqueSync: off,
};

type Table = typeof readerSettings;
export type SettingKey = Extract<keyof Table, string>;
export type SettingValues = { [Key in SettingKey]: Table[Key]["standard"] };

type KeysOf<Kind> = { [Key in SettingKey]: Table[Key]["kind"] extends Kind ? Key : never }[SettingKey];
export type SwitchKey = KeysOf<"switch">;
export type NumberKey = KeysOf<"number">;
