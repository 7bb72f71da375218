// The rows of the settings pages. A page draws them in this order, with `SettingRows`.

import { getFullTransTargetLangValueList } from "@/kit/settings/fullTranslationTarget";
import { languages } from "@/locales/languages";
import { type MenuRow, menuRow, ownNames, type SwitchRow, switchRow } from "./rows";

/**
 * `menuRow` ties the values to the type of the setting, so an option that the setting cannot hold
 * fails the type check. For `appSkin`, "light" and "night" also have to match keys in
 * `PresetThemeList`, because `applySkin` looks up the colours of books by them.
 */
export const AppearanceMenuConfig: readonly MenuRow[] = [
  menuRow("appSkin", "Night mode", [
    { label: "Follow OS", value: "system" },
    { label: "Light mode", value: "light" },
    { label: "Night mode", value: "night" },
  ]),
  menuRow("systemFontSize", "Font size", [
    { label: "Small", value: "0.85" },
    { label: "Default", value: "1" },
    { label: "Large", value: "1.25" },
    { label: "Extra large", value: "1.5" },
  ]),
  menuRow("theme", "App theme", [
    { label: "Default", value: "default" },
    { label: "Light blue", value: "blue" },
    { label: "Light yellow", value: "yellow" },
    { label: "Light green", value: "green" },
    { label: "Eink mode", value: "eink" },
  ]),
];

/**
 * Language names are marked as own names, since they read the same whatever the interface language
 * is. The list is built once, when the module loads. The values of `lockOrientation` are also
 * handed to `holdOrientation` by `selectGeneral`, so a new one has to be understood there as well.
 * In `updateChannel`, "" is an ordinary option that stands for no choice.
 */
export const GeneralMenuConfig: readonly MenuRow[] = [
  menuRow(
    "lang",
    "Language",
    languages.map(({ label, code }) => ({ label, value: code, isOwnName: true as const })),
  ),
  menuRow("updateChannel", "Select update channel", [
    { label: "Please select", value: "" },
    { label: "Developer version", value: "dev" },
    { label: "Stable version", value: "stable" },
  ]),
  menuRow("lockOrientation", "Lock screen orientation", [
    { label: "Follow OS", value: "system" },
    { label: "Portrait", value: "portrait" },
    { label: "Landscape", value: "landscape" },
  ]),
];

/**
 * Titles and subtitles are text keys, so changing the wording here also means changing the key in
 * the translations. Several settings are negative: switching on `isDisableAI` or
 * `isDisableCrashReport` turns the feature off.
 */
export const GeneralSwitchConfig: readonly SwitchRow[] = [
  switchRow(
    "isAIAnalyzeTitle",
    "Recognize book title and author with AI on import",
    "When importing books, if no book title is parsed from the book metadata, AI will be used to recognize the book title and author",
  ),
  switchRow(
    "isDisableAI",
    "Disable AI features",
    "Turn off all AI features, including AI-powered translation, dictionary, TTS, OCR and chat",
  ),
  switchRow(
    "isEnableEinkMode",
    "Enable E-Ink mode",
    "Optimize the app for e-ink devices to reduce animations and shadows",
  ),
  switchRow(
    "isHideShelfBook",
    "Hide books already added to the shelf",
    "Hide books which have been added to the shelf, so they won't show up in home page",
  ),
  switchRow("isHideRecentBanner", "Hide recently read banner on home page"),
  switchRow(
    "isDisableCrashReport",
    "Disable crash report",
    "When the app crashes, An automatic crash report will be sent to help us navigate the issue and fix it. If you don't want to send it, you can disable it here",
  ),
];

/**
 * `as const` keeps the sizes as literal types; as plain strings they would not fit the values
 * allowed for `pdfSizeLimit`. The value "300" gets the label "300MB", and only the bare number is
 * stored. This row has to stay first, because settingTables.test.ts takes it by its index. In
 * `selectAction`, "" is the stored form of "Default".
 */
export const ReadingMenuConfig: readonly MenuRow[] = [
  menuRow(
    "pdfSizeLimit",
    "File size limit for using native pdf viewer",
    (["300", "250", "200", "150", "100", "50", "30", "20", "10", "0"] as const).map((value) => ({
      label: `${value}MB`,
      value,
      isOwnName: true as const,
    })),
    "If PDF file exceeds this limit, it will be opened in the native PDF viewer to increase opening speed",
  ),
  menuRow("selectAction", "Action after selecting text", [
    { label: "Default", value: "" },
    { label: "Translate", value: "translation" },
    { label: "Dictionary", value: "dict" },
    { label: "Highlight", value: "highlight" },
    { label: "Take a note", value: "note" },
  ]),
];

/**
 * Mind the direction of each setting: `isDisableLock`, `isHideHeader`, `isHideFooter` and
 * `isManualScroll` switch something off when they are on, whereas `isShowStatusBar` and
 * `isShowNavBar` switch something on.
 */
export const ReadingSwitchConfig: readonly SwitchRow[] = [
  switchRow("isUseDefaultPdfViewer", "Always use default PDF viewer to open PDF files"),
  switchRow("isVolumeKey", "Enable volume button for page turning"),
  switchRow("isDisableLock", "Do not auto-lock screen while reading"),
  switchRow("isShowStatusBar", "Show top status bar while reading"),
  switchRow("isShowNavBar", "Show bottom navigation bar while reading"),
  switchRow("isHideHeader", "Hide header while reading"),
  switchRow("isHideFooter", "Hide footer while reading"),
  switchRow("isOpenLastBook", "Open last read book on startup"),
  switchRow("isAutoDoublePage", "Auto enable double page mode for landscape reading"),
  switchRow("isTapToTurn", "Enable tap to turn page in scroll mode"),
  switchRow("isAutoPronounce", "Automatically pronounce after looking up a word"),
  switchRow("isCollapseToc", "Automatically collapse the table of contents"),
  switchRow("isOverwriteText", "Overwrite the default text style in the book"),
  switchRow("isManualScroll", "Disable automatically scroll to the bottom of the AI chat"),
];

/**
 * The stored values are identifiers, not display texts. The English levels are stored under
 * Chinese names while their labels are translated, and changing such a value would orphan choices
 * already stored: `shownLabel` would find no option for them and fall back to the default. "7~9"
 * is a single level labelled "HSK7~9", so the Chinese values cannot all be read as numbers. The
 * Japanese levels use the same text as label and value.
 */
export const WordLevelConfig: readonly MenuRow[] = [
  menuRow(
    "currentChineseLevel",
    "Chinese words level",
    (["1", "2", "3", "4", "5", "6", "7~9"] as const).map((value) => ({
      label: `HSK${value}`,
      value,
      isOwnName: true as const,
    })),
  ),
  menuRow("currentJapaneseLevel", "Japanese words level", ownNames("N5", "N4", "N3", "N2", "N1")),
  menuRow("currentEnglishLevel", "English words level", [
    { label: "Primary school", value: "小学" },
    { label: "Middle school", value: "初中" },
    { label: "High school", value: "高中" },
    { label: "CET-4", value: "四级" },
    { label: "CET-6", value: "六级" },
    { label: "TEM-4 / TEM-8", value: "专四专八" },
    { label: "GRE", value: "GRE", isOwnName: true },
  ]),
];

/**
 * A single row rather than a list, unlike the other tables here. Its options are computed once,
 * when the module loads, so a later change to what the function returns does not reach the menu.
 */
export const BatchTransTargetLangConfig = menuRow(
  "fullTranslationTarget",
  "Full translation target language",
  getFullTransTargetLangValueList(),
);

/**
 * A row carries no callback, only the key and its texts. What a subtitle announces, such as the
 * removal of cloud data when `isEnableVeldoSync` is turned off, therefore cannot be started from
 * this table. `disableAutoSync` and `hideSyncProgress` are negative, so off means that syncing is
 * automatic and its progress visible.
 */
export const SyncSwitchConfig: readonly SwitchRow[] = [
  switchRow(
    "autoOffline",
    "Auto download cloud books",
    "To reduce storage usage, only the book metadata is downloaded by default, and the book files are not downloaded. After enabling this option, all book files will be downloaded during synchronization",
  ),
  switchRow(
    "disableAutoSync",
    "Disable automatic sync",
    "By default, Veldo Reader will automatically synchronize your data when you open the app and exit reading",
  ),
  switchRow("hideSyncProgress", "Hide sync progress bar when syncing"),
  switchRow(
    "isEnableVeldoSync",
    "Enable Veldo Sync",
    "Enable this option to increase synchronization speed. Your reading progress, notes, highlights, bookmarks, and other reading-related data will be encrypted, stored and synced via our cloud service, your books and covers will still be synced by your added data sources. Turning off this option will remove the above data from our cloud.",
  ),
  switchRow(
    "isKeepLocal",
    "Always keep local data when resolving sync conflicts",
    "If you update a piece of data that has already been deleted in the cloud before synchronization, it will cause a conflict. In this case, we will keep the cloud data by default. If you turn this option on, we will keep the local data",
  ),
];
