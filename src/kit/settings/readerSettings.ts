// All reader settings: key, kind, allowed values, default (used when the stored value is missing or invalid), and the
// effect of a change. All values are stored as text.

/** What the app has to do after the user has changed a setting. `storeSetting` does it. */
export type SettingEffect =
  // For the open book: apply the styles again, lay out the pages again ("renderSoon": after a short delay, for
  // switches), or reopen the reader.
  | "restyle"
  | "render"
  | "renderSoon"
  | "reopen"
  | "renderAndReopen"
  // Effects of a single setting:
  | "appSkin"
  | "autoBrightness"
  | "brightness"
  | "einkMode"
  | "footerMargin"
  | "orientation"
  | "ownStyle"
  | "pageMargin"
  | "shelfBooks"
  | "systemFontSize"
  | "theme"
  | "volumeKeys";

export interface Setting<Value, Kind extends string = string> {
  kind: Kind;
  defaultValue: Value;
  read: (stored: string) => Value;
  effect?: SettingEffect;
}

const toggle = (defaultValue: "yes" | "no"): Setting<"yes" | "no", "switch"> => ({
  kind: "switch",
  defaultValue,
  read: (stored) => (stored === "yes" || stored === "no" ? stored : defaultValue),
});
const off = toggle("no");
const on = toggle("yes");

const text = (defaultValue = ""): Setting<string, "text"> => ({
  kind: "text",
  defaultValue,
  read: (stored) => stored || defaultValue,
});

/**
 * A text that refers to something the user has created, or that holds the user's own words. "Clear all data" removes
 * it, too.
 */
const own = (defaultValue = ""): Setting<string, "own"> => ({ ...text(defaultValue), kind: "own" });

const number = (defaultValue: number): Setting<number, "number"> => ({
  kind: "number",
  defaultValue,
  read: (stored) => (stored.trim() && Number.isFinite(Number(stored)) ? Number(stored) : defaultValue),
});

/** One of several values; the first one is the default. */
const choice = <Value extends string>(defaultValue: Value, ...others: Value[]): Setting<Value, "choice"> => ({
  kind: "choice",
  defaultValue,
  read: (stored) => others.find((value) => value === stored) ?? defaultValue,
});

const causes = <Kind extends Setting<unknown>>(effect: SettingEffect, setting: Kind): Kind => ({
  ...setting,
  effect,
});

/** A switch that changes the open book's layout. */
const pageSwitch = causes("renderSoon", off);

export const readerSettings = {
  // The app's appearance
  appSkin: causes("appSkin", choice("system", "light", "night")),
  isEnableEinkMode: causes("einkMode", off),
  /** Whether the device was in dark mode when the app started. */
  isOSNight: off,
  lang: text(),
  lockOrientation: causes("orientation", choice("system", "portrait", "landscape")),
  systemFont: own(),
  systemFontSize: causes("systemFontSize", number(1)),
  /** The app's accent colour, not the colours of books. */
  theme: causes("theme", text("default")),

  // General
  autoCleanCacheSize: number(1),
  /** The user has already been asked to review the app. */
  hasReviewApp: off,
  ignoreWebViewVersion: off,
  /** Check for unread messages at the next start. A page of the product's website turns this on. */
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
  isHideShelfBook: causes("shelfBooks", off),
  isOpenLastBook: off,
  isShowNote: on,
  isShowShelf: on,
  noteDisplayMode: text("card"),
  noteSortCode: text(),

  // Fonts and colours of books
  backgroundColor: own(),
  backgroundImage: own(),
  bookLayout: causes("render", choice("", "pavrik", "heti", "han", "typo", "tufte", "typebase")),
  codeHighlight: causes("render", text()),
  convertChinese: causes(
    "render",
    choice("Default", "Simplified To Traditional", "Traditional To Simplified"),
  ),
  fontFamily: own(),
  fontSize: causes("restyle", number(18)),
  isBionic: pageSwitch,
  isBold: pageSwitch,
  isHyphenation: pageSwitch,
  isIndent: pageSwitch,
  isItalic: pageSwitch,
  /** Shows top-level headings (h1) at the size of the text. */
  isMergeWord: off,
  isOrphanWidow: pageSwitch,
  isOverwriteBackground: off,
  isOverwriteLink: off,
  isOverwriteText: off,
  isSeperateStyle: causes("ownStyle", off),
  isShadow: pageSwitch,
  isUnderline: pageSwitch,
  letterSpacing: causes("restyle", number(0)),
  lineHeight: causes("restyle", text()),
  /** Not used. The page margin is `mobileMargin`. */
  margin: number(0),
  paraSpacing: causes("restyle", number(0)),
  /** The font for Chinese, Japanese and Korean text. */
  subFontFamily: own(),
  /** The server's last reply about a font family. Stored, but not used. */
  fontInfo: text(),
  textAlign: causes("restyle", text()),
  textColor: own(),
  textOrientation: causes("render", choice("default", "horizontal", "vertical")),

  // Reader screen
  brightness: causes("brightness", number(30)),
  footerMargin: causes("footerMargin", number(20)),
  isAutoBrightness: causes("autoBrightness", off),
  isCollapseToc: off,
  /** Keeps the screen on while a book is open. */
  isDisableLock: off,
  isHideFooter: off,
  isHideHeader: off,
  isShowFloatingButtonAI: on,
  isShowFloatingButtonBookmark: on,
  isShowFloatingButtonExit: on,
  isShowFloatingButtonTTS: on,
  /** Shows Android's navigation bar while a book is open. */
  isShowNavBar: off,
  isShowStatusBar: off,
  isShowTotalPage: pageSwitch,
  mobileMargin: causes("pageMargin", number(0)),
  /** The screen's brightness before a book was opened; see `readerBrightness.ts`. */
  originalSystemBrightness: text(),
  pageGap: causes("renderAndReopen", number(60)),
  /** The brightness that the user last chose for reading. */
  systemBrightness: text(),

  // Page turning and navigation
  animation: causes("render", choice("sliding", "mimical", "overlay", "none")),
  autoScrollRate: number(0.5),
  /** The id of the layout of the tap zones, from `TouchControlConfig`. */
  defaultTouch: text("1"),
  isAutoDoublePage: off,
  isParagraphMode: pageSwitch,
  isReadingRuler: pageSwitch,
  isSpeedReading: pageSwitch,
  /** Turns the page on a tap in scroll mode; the other modes always do. */
  isTapToTurn: off,
  isVolumeKey: causes("volumeKeys", off),
  readerMode: causes("render", choice("single", "double", "scroll")),
  readingRulerBackgroundOpacity: causes("render", number(0.6)),
  readingRulerLineHeight: causes("render", number(3)),
  revertDirection: pageSwitch,
  speedReadingSpeed: causes("render", number(300)),
  touchControlA: choice("left", "center", "right"),
  touchControlB: choice("center", "left", "right"),
  touchControlC: choice("right", "left", "center"),

  // Selection and highlights
  isQuickHighlight: off,
  noteHighlight: text("background-#FEF3CD"),
  quickHighlightStyle: text("background-#f3a6a68c"),
  searchHighlight: text("background-#f3a6a68c"),
  selectAction: text(),
  ttsHighlight: text("background-#f3a6a68c"),

  // PDF and comics
  disablePDFAnnotation: pageSwitch,
  disablePDFAntialiasing: pageSwitch,
  enablePDFPage: pageSwitch,
  enablePDFRTL: pageSwitch,
  enablePDFSelectionOptimization: pageSwitch,
  isKeepPDFBackground: pageSwitch,
  isPDFHorizontal: pageSwitch,
  /** Opens all PDFs in the reader engine, never in the plain PDF view. */
  isUseDefaultPdfViewer: off,
  paraSpacingValue: causes("reopen", text("1.5")),
  pdfPageSpacing: causes("reopen", number(10)),
  pdfReaderMode: causes("render", choice("scroll", "single", "double")),
  /** Larger PDFs, in megabytes, open in the plain PDF view. */
  pdfSizeLimit: number(300),
  titleSizeValue: causes("reopen", text("1.2")),

  // Read-aloud
  /** How many chapters are prepared ahead for reading aloud. */
  cacheChapterCount: number(15),
  isMultiRoleSpeech: off,
  /** The user has already been asked to exempt the app from battery optimisation. */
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
  /** Level of the Chinese proficiency test HSK. */
  currentChineseLevel: choice("3", "1", "2", "4", "5", "6", "7~9"),
  currentEnglishLevel: choice("四级", "小学", "初中", "高中", "六级", "专四专八", "GRE"),
  currentJapaneseLevel: choice("N3", "N5", "N4", "N2", "N1"),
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
  /** Uses the user's own service for AI questions instead of the account server. */
  isEnableAIAssistance: off,
  /** Uses the user's own dictionary service instead of the account server. */
  isEnableDict: off,
  /** Uses the user's own translation service instead of the account server. */
  isEnableTrans: off,
  /** Turns off automatic scrolling of AI answers. */
  isManualScroll: off,
  pluginTransSource: text(),
  pluginTransTarget: text(),
  transSourceLang: text("Automatic"),
  transTargetLang: text(),

  // Sync
  /** Downloads all book files during a sync. */
  autoOffline: off,
  disableAutoSync: off,
  hasShowAliyunWarning: off,
  hideSyncProgress: off,
  isEnableVeldoSync: off,
  /** Veldo Sync has not been offered on this device yet. */
  isFirstSync: on,
  /** In a conflict between a change on this device and a deletion elsewhere, the change wins. */
  isKeepLocal: off,
  scheduledSyncInterval: number(0),

  // Other services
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
export type SettingValues = { [Key in SettingKey]: Table[Key]["defaultValue"] };

type KeysOf<Kind> = { [Key in SettingKey]: Table[Key]["kind"] extends Kind ? Key : never }[SettingKey];
export type SwitchKey = KeysOf<"switch">;
export type NumberKey = KeysOf<"number">;

/** A setting's value in its stored form: text. */
export type StoredValue<Key extends SettingKey> = `${SettingValues[Key]}`;

export const effectOf = (key: SettingKey): SettingEffect | undefined => {
  const { effect }: Setting<unknown> = readerSettings[key];
  return effect;
};
