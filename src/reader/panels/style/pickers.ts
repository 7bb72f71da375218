// Rows of the style panel with too many choices for a drop-down: each opens a sheet.

import { codeHighlightLangList } from "@/components/options/optionTables";
import { storeSetting } from "@/components/options/storeSetting";
import { documentDirectory, files } from "@/device/storage/files";
import { ContentRegxConfig } from "@/kit/config/contentRegxConfig";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { setting } from "@/kit/settings/setting";
import { i18n, labelText } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { currentReader } from "@/services/library/currentReader";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { openOverReader } from "../../session/controls";
import type { Picker } from "../ReaderMenuSheet";

/**
 * Builds the rows for fonts, TXT parsers and code highlighting, each with its sheet of choices. A
 * builder reads stores and settings when it is called, so its row is a snapshot and must be built
 * again to show a new choice. `onPick` carries the choice out: it is stored, and for fonts and
 * parsers the open book is rendered again as well. Two entries of the font sheet lead to other
 * pages instead.
 */
export interface PickerRow {
  title: TextKey;
  /** The current choice, translated. */
  value: string;
  sheet: Picker;
}

/**
 * Does nothing while there is no reader or engine.
 */
const reinit = () => currentReader()?.engine?.render();
const reportSuccess = () => toast.success(i18n.t("Modification successful"));
/**
 * Undefined if the current value is not among the rows. The callers then choose their own
 * fallback.
 */
const labelIn = ({ rows, current }: Picker) => rows.find(({ value }) => value === current)?.label;

/**
 * For each target the row's title, then the title of its sheet. The keys also name the setting and
 * the store's field, so they cannot be renamed here alone.
 */
const fontTitles = {
  fontFamily: ["Default font family", "Select default font family"],
  subFontFamily: ["CJK font family", "Select CJK font family"],
} as const;

type FontTarget = keyof typeof fontTitles;

export function fontPicker(target: FontTarget): PickerRow {
  const { fontList, customFonts } = useManagerStore.getState();
  const current = useReaderStore.getState()[target];
  const [title, question] = fontTitles[target];
  const labelOf = (id: string) => customFonts[id]?.label || id;
  // The first two values are commands, which `handleSelectFont` catches before anything is stored.
  // The empty one means that no font is set. Ids without a record in `customFonts` are left out.
  const rows = [
    { value: "addFont", label: i18n.t("Add font") },
    { value: "featured", label: i18n.t("Download featured fonts") },
    { value: "", label: i18n.t("Default font family") },
    ...fontList.filter((id) => customFonts[id]).map((id) => ({ value: id, label: labelOf(id) })),
  ];
  return {
    title,
    value: current ? labelOf(current) : i18n.t("Default"),
    sheet: { title: i18n.t(question), rows, current, onPick: (id) => void handleSelectFont(target, id) },
  };
}

async function handleSelectFont(target: FontTarget, id: string): Promise<void> {
  const purpose = { targetPath: "/reader", operation: target };
  if (id === "addFont") return openOverReader("/font-list", purpose);
  if (id === "featured") return openOverReader("/featured-font", purpose);
  ConfigService.setReaderConfig(target, id);
  const font = useManagerStore.getState().customFonts[id];
  // The default font has an empty id and no record, so `file` is undefined and the check is passed
  // over. A record with value "a" and type "ttf" is looked for as `a.ttf` in the `font` folder.
  const file = font && files.join(documentDirectory, "font", `${font.value}.${font.type}`);
  if (file && !(await files.info(file)).exists) {
    toast.error(i18n.t("Font file not found"));
    return;
  }
  reinit();
  // The font row takes its value from the reader store and not from the setting, so it would go on
  // showing the old name without this.
  const { fetchFontFamily, fetchSubFontFamily } = useReaderStore.getState();
  (target === "fontFamily" ? fetchFontFamily : fetchSubFontFamily)();
  reportSuccess();
}

export function parserPicker({ key }: Book): PickerRow {
  // A function, so that `onPick` reads the rules at the time of the choice. Spreading a copy from
  // when the sheet was built could undo rules stored since.
  const rules = () => ConfigService.getObjectConfig<{ defaultTxtParser?: string }>(key, "bookRules", {});
  const own = useManagerStore.getState().txtParserList;
  const sheet: Picker = {
    title: i18n.t("Select TXT parser"),
    rows: [
      // A parser of the user's replaces the built-in one of the same name.
      ...ContentRegxConfig.filter(({ value }) => !own.includes(value)).map(({ value, label }) => ({
        value,
        label: i18n.t(label),
      })),
      ...own.map((name) => ({ value: name, label: name })),
    ],
    current: rules().defaultTxtParser || "Default parser",
    onPick(defaultTxtParser) {
      ConfigService.setObjectConfig(key, { ...rules(), defaultTxtParser }, "bookRules");
      reportSuccess();
      reinit();
    },
  };
  // A stored parser that is no longer in the list is shown by its bare name.
  return { title: "TXT parser", value: labelIn(sheet) ?? sheet.current, sheet };
}

export function codePicker(): PickerRow {
  const title = "Code highlighting";
  const sheet: Picker = {
    title: i18n.t(title),
    rows: codeHighlightLangList.map((row) => ({ value: row.value, label: labelText(row) })),
    current: setting("codeHighlight"),
    // Unlike the other two, this picker asks for no render and shows no message here.
    onPick(language) {
      storeSetting("codeHighlight", language);
    },
  };
  // A stored language that the list does not know is shown as "Disable".
  return { title, value: labelIn(sheet) ?? i18n.t("Disable"), sheet };
}
