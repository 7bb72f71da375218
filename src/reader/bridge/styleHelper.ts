// Generates the CSS that applies the reader settings to a book. Stored values may come from other devices, so they are
// validated: none can end a declaration or a rule.

import type { ConfigStore } from "@/kit/settings/configService";
import { pageColor } from "@/kit/settings/pageColor";
import type { SettingKey } from "@/kit/settings/readerSettings";
import { isOn, setting } from "@/kit/settings/setting";
import { isDarkPage, night, readableTextColor, white } from "../readerColors";

/**
 * The empty string means that no translation is shown, and it is falsy, which translation() relies
 * on.
 */
type TranslationMode = "both" | "target" | "";

export const StyleHelper = {
  /** The whole style sheet for a book, except for the page margins. */
  getDefaultCss(settings: ConfigStore, bookKey = ""): string {
    const mode = translationMode(settings, bookKey);
    // Switched-off rules are false and are filtered out. The order counts where selectors are
    // equally specific, since the later rule wins.
    return [
      "::selection{background:#f3a6a68c}",
      "::-moz-selection{background:#f3a6a68c}",
      ...marks(settings),
      ...translation(settings, mode),
      "body,html,svg{margin: 0px !important; padding: 0px !important; font-size: 18px; " +
        "background-color: transparent !important;background-size: contain !important; " +
        "background-position: top left !important;-webkit-text-size-adjust: 100%;}",
      !isVertical(settings) && "body,html{writing-mode: horizontal-tb !important;}",
      `${bodyText}{${StyleHelper.getCustomCss(settings)}}`,
      `${headings}{${StyleHelper.getCustomCss(settings, true)}}`,
      `${headings}{margin-left: 0px !important; margin-right: 0px !important; }`,
      ...codeAndTables,
      "rt span{font-size: unset !important;}",
      "rt{-webkit-user-select:none;user-select:none;}",
      isOn("isOverwriteLink", settings) &&
        "a{color: #0066cc !important; text-decoration: underline !important; cursor: pointer !important;}" +
          "a:hover{color: #004080 !important;}a:visited{color: #6600cc !important;}",
      isOn("isOverwriteBackground", settings) && "body,html{background-color: transparent !important;}",
      isOn("isMergeWord", settings) && `h1{font-size: ${fontSize(settings)}px !important}`,
      StyleHelper.getComicCss(settings),
      `${footnotes},.hide{font-size:0px !important}`,
      'aside[type="sidebar"],aside[epub\\:type="sidebar"]{margin: 1.5em 0; padding: 1.2em 1.4em; ' +
        "background-color: #c7eafc; break-inside: avoid; page-break-inside: avoid;}",
    ]
      .filter(Boolean)
      .join("");
  },

  /** The declarations for body text or headings. */
  getCustomCss(settings: ConfigStore, isTitle = false): string {
    // These are strings, so a stored "0" is truthy and still gives a declaration, while "" drops
    // it.
    const size = numeric(settings, "fontSize");
    const lineHeight = numeric(settings, "lineHeight");
    const letterSpacing = numeric(settings, "letterSpacing");
    const paraSpacing = numeric(settings, "paraSpacing");
    const align = keyword(setting("textAlign", settings));
    // parseInt drops a fraction before the scaling: "17.6" counts as 17, which gives 21.25 and so
    // 21px.
    const titleSize = size ? `${Math.round(Number.parseInt(size, 10) * 1.25)}px` : "1.25em";
    // A heading's size lacks "!important", so the h1 rule for isMergeWord can override it. The
    // bold setting comes after font(), so it beats a weight derived from the font's name.
    const declarations = [
      isTitle ? `font-size: ${titleSize}` : size && `font-size: ${size}px !important`,
      lineHeight && `line-height: ${lineHeight} !important`,
      ...font(settings),
      color(settings),
      isOn("isOverwriteBackground", settings) && "background-color: transparent !important",
      letterSpacing && `letter-spacing: ${letterSpacing}px !important`,
      align && `text-align: ${align} !important`,
      isOn("isBold", settings) && "font-weight: bold !important",
      !isVertical(settings) && "writing-mode: horizontal-tb !important",
      isOn("isItalic", settings) && "font-style: italic !important",
      isOn("isShadow", settings) &&
        `text-shadow: 2px 2px 2px ${isDarkPage(settings) ? "#555555" : "#cccccc"} !important`,
      isOn("isHyphenation", settings) &&
        `hyphens: auto !important${align ? "" : "; text-align: justify !important"}`,
      isOn("isOrphanWidow", settings) && "orphans: 1 !important; widows: 1 !important",
      isOn("isIndent", settings) && `text-indent: ${isTitle ? 0 : 2}em !important`,
      isOn("isUnderline", settings) && "text-decoration: underline !important",
      paraSpacing && `margin-bottom: ${paraSpacing}px !important; margin-top: ${paraSpacing}px !important`,
      "word-wrap: break-word",
      "overflow: visible !important",
    ];
    // The closing semicolon is needed because translation() appends further declarations directly
    // to this text.
    return `${declarations.filter(Boolean).join("; ")};`;
  },

  /** Rules for pages that consist of one picture. */
  getComicCss(settings: ConfigStore): string {
    const isScrolled = settings.getReaderConfig("readerMode") === "scroll";
    // When scrolling, a picture fills the width and its height is left free. Otherwise it fills
    // the page in both directions.
    const singlePage = isScrolled
      ? "max-width: 100% !important; max-height: unset !important; height: unset !important; " +
        "width: 100% !important; position: unset !important;"
      : "height: 100% !important; width: 100% !important; position: unset !important;";
    return (
      "div.fs{height:unset !important;width:100% !important;min-height:100% !important;" +
      "position:relative;text-align:left;vertical-align:middle;}" +
      "div.fs div{height:unset !important;min-height:100% !important;width:100% !important;" +
      "margin:auto;text-align:center;vertical-align:middle;}" +
      ".div_view{height:unset !important;width:100% !important;min-height:100% !important;" +
      "margin:auto;text-align:center;vertical-align:middle;}" +
      `.singlePage{${singlePage}}`
    );
  },
};

/** Fixed-layout books get only this. */
export function getMarginCss(settings: ConfigStore): string {
  return `body{margin: ${numeric(settings, "margin") || "0"}px !important}`;
}

/** The style sheet for reflowable books. */
export function getReaderCss(settings: ConfigStore, bookKey: string): string {
  // The margin rule must follow the default sheet, which sets the body's margin to 0px with the
  // same specificity and "!important". The other way round, the user's margin would have no
  // effect.
  return (
    StyleHelper.getDefaultCss(settings, bookKey) +
    getMarginCss(settings) +
    "a, article, cite, div, li, p, span, pre, dt, dd, table, bold, font, blockquote, " +
    "h1, h2, h3, h4, h5, h6, title{margin-left: 1px !important;padding-right: 1px !important;}" +
    "p::marker{content:''}"
  );
}

const headings = "h1:not(.hide), h2, h3, h4, h5, h6, title";

/**
 * Spans with these classes are left out of the body text rule. Otherwise its font size could bring
 * back text that marks() shrinks to nothing.
 */
const ownClasses = [
  "pavrik-note",
  "pavrik-note-icon",
  "pavrik-highlight-text",
  "pavrik-note-tooltip",
  "pavrik-word-def",
  "pavrik-word-tooltip",
  "pavrik-text-rule-replace",
  "pavrik-text-rule-delete",
];
/**
 * Spans whose class contains "hljs" are left out as well, so highlighted code keeps its own
 * colours.
 */
const bookSpan = `span${ownClasses.map((name) => `:not(.${name})`).join("")}:not([class*="hljs"])`;
const bodyText = `a, article, cite, div, li, p:not(.hide), ${bookSpan}, pre, dt, dd, table, bold, font, blockquote`;

/**
 * The doubled backslash leaves one in the CSS, where it makes the colon part of the attribute's
 * name.
 */
const footnotes = ["footnote", "note", "endnote", "rearnote"]
  .map((type) => `aside[epub\\:type="${type}"]`)
  .join(",");

/**
 * Long code lines wrap and code blocks may break across columns, so that neither runs out of the
 * page. The fixed table layout keeps wide cells within the page's width.
 */
const codeAndTables = [
  "code,pre{white-space:pre-wrap !important;word-wrap:break-word;word-break:break-word;" +
    "overflow-wrap:anywhere;overflow:visible !important;overflow-x:visible !important;" +
    "overflow-y:visible !important;max-height:none !important;break-inside:auto !important;" +
    "page-break-inside:auto !important;-webkit-column-break-inside:auto !important;}",
  "table{width:100% !important;max-width:100% !important;table-layout:fixed !important;" +
    "box-sizing:border-box;border-collapse:collapse;margin:20px 0;line-height:1.6;" +
    "margin-left:0 !important;margin-right:0 !important;}",
  "td,th{word-break:break-word;overflow-wrap:anywhere;overflow:visible;box-sizing:border-box;}",
  "thead th{font-weight:bold;padding:14px 12px;text-align:left;white-space:normal;" +
    "border-bottom:2px solid #ccc;background-color:rgba(0,0,0,0.05);}",
  "td,th{padding:12px 14px;vertical-align:top;text-align:left;}",
];

/** Rules for the elements that the engine adds to the text: notes, word meanings, text rules, hyphens. */
function marks(settings: ConfigStore): string[] {
  const letterSpacing = numeric(settings, "letterSpacing");
  // A replaced or deleted text stays in the document at size 0. The replacement is drawn by
  // ::after, which would inherit that size, so size, line height and letter spacing are set again
  // there. The hyphen mark is a soft hyphen, visible only where a line breaks.
  return [
    ".pavrik-note:hover{cursor:pointer;}",
    ".pavrik-note{line-height:inherit;}",
    ".pavrik-word-def{border-bottom:1px dashed currentColor;cursor:pointer;line-height:inherit;}",
    ".pavrik-word-def::after{content:'(' attr(data-meaning) ')';font-size:0.7em;opacity:0.6;margin-left:2px;}",
    ".pavrik-text-rule-replace,.pavrik-text-rule-delete{font-size:0 !important;line-height:0 !important;" +
      "letter-spacing:0 !important;word-spacing:0 !important;display:inline;vertical-align:baseline;}",
    ".pavrik-hyphen{display:inline;line-height:inherit;}.pavrik-hyphen::after{content:'\\00AD';}",
    ".pavrik-text-rule-highlight{line-height:inherit !important;}",
    ".pavrik-text-rule-replace::after{content:attr(data-pavrik-replacement);" +
      `font-size:${fontSize(settings)}px !important;` +
      `line-height:${numeric(settings, "lineHeight") || "1.25"} !important;` +
      `${letterSpacing && `letter-spacing:${letterSpacing}px !important;`}color:inherit;}`,
    ".pavrik-note-icon{line-height:1;font-size:14px;cursor:pointer;}",
    ".pavrik-note-icon::before{content:'📋';}",
  ];
}

function translation(settings: ConfigStore, mode: TranslationMode): string[] {
  // Without a mode, this "display:none" follows "display:block" in the same rule and wins, so
  // translations already attached to the text disappear.
  const shown = mode ? StyleHelper.getCustomCss(settings) : "display:none;";
  // This comes after the custom declarations, so its indent of 2rem replaces the one that isIndent
  // may have set.
  const alone =
    mode === "target" ? `font-size: ${fontSize(settings)}px !important;text-indent: 2rem !important;` : "";
  const paragraph =
    ".pavrik-translation-host::after{content:attr(data-pavrik-translation);display:block;" +
    `${shown}${alone} }`;
  if (!mode) return [paragraph];
  // The title rule must come after the paragraph rule: both are equally specific and use
  // "!important", so the order decides.
  return [
    paragraph,
    // A heading's translation looks like the heading.
    ".pavrik-title::after{font-size:inherit !important;line-height:inherit !important;" +
      "text-align:inherit !important;text-indent:0 !important;margin:0 !important;}",
    ".pavrik-translation-loading:after{content:'';display:block;width:16px;height:16px;margin:4px auto 0;" +
      "border:2px solid currentColor;border-top-color:transparent;border-radius:50%;opacity:0.4;" +
      "animation:pavrik-spin 0.8s linear infinite;}",
    "@keyframes pavrik-spin{from{transform:rotate(0deg);}to{transform:rotate(360deg);}}",
  ];
}

function translationMode(settings: ConfigStore, bookKey: string): TranslationMode {
  // The list of translated books is kept per book, but the mode is one setting for all of them. A
  // listed book with any mode other than "both" or "target" is treated as untranslated.
  if (!settings.getAllListConfig("fullTranslationBooks").includes(bookKey)) return "";
  const mode = settings.getReaderConfig("fullTranslationMode");
  return mode === "both" || mode === "target" ? mode : "";
}

/**
 * For vertical text no writing mode is set here; for any other value the horizontal one is forced.
 */
const isVertical = (settings: ConfigStore) => settings.getReaderConfig("textOrientation") === "vertical";

const fontSize = (settings: ConfigStore) => setting("fontSize", settings);

/** The stored value if it is a number, else "". */
function numeric(settings: ConfigStore, key: SettingKey): string {
  const value = settings.getReaderConfig(key) ?? "";
  // "18", "-2" and "1.5" pass; "18px", ".5" and "1e3" give "". Callers add the unit themselves.
  return /^-?\d+(\.\d+)?$/.test(value) ? value : "";
}

/** The value if it is a CSS keyword or colour, else "". */
const keyword = (value: string) => (/^[\w#-]+(\([\w\s.,%/-]*\))?$/.test(value) ? value : "");

function font(settings: ConfigStore): string[] {
  // The second font is the fallback for the first, and either may be missing.
  const names = [setting("fontFamily", settings), setting("subFontFamily", settings)].filter(Boolean);
  if (names.length === 0) return [];
  const family = `font-family: ${names.map(familyName).join(", ")} !important`;
  // Both names are searched together, so the fallback's name can set the weight if the first one
  // states none.
  const weight = fontWeight(names.join(" "));
  return weight ? [family, `font-weight: ${weight} !important`] : [family];
}

function familyName(name: string): string {
  // Every word must start with a letter or an underscore, so "Source Regular" stays unquoted and
  // "1942 报告" is quoted. An unquoted generic name such as "serif" keeps its CSS meaning, which
  // quotes would take away.
  const isPlain = /^[\p{L}_][\p{L}\p{N}_-]*( [\p{L}_][\p{L}\p{N}_-]*)*$/u.test(name);
  if (isPlain) return name;
  // The space after the code ends the escape; without it, a following letter such as "a" would be
  // read as another hexadecimal digit.
  return `"${name.replace(/["\\<\p{Cc}]/gu, (sign) => `\\${sign.charCodeAt(0).toString(16)} `)}"`;
}

/**
 * The order is that of the search, not of the words in the name. "Source Regular Bold" gives 400,
 * because "regular" stands before "bold" here.
 */
const weights = {
  extralight: 200,
  light: 300,
  normal: 400,
  regular: 400,
  medium: 500,
  bold: 700,
  heavy: 900,
};

/** The first match counts: "ExtraLight" is not light, "SemiBold" is bold. */
function fontWeight(names: string): number | undefined {
  // Without a match this is undefined, and font() then leaves the weight to the book.
  return Object.entries(weights).find(([word]) => names.toLowerCase().includes(word))?.[1];
}

function color(settings: ConfigStore): string {
  const isDark = isDarkPage(settings);
  // A page without a colour of its own is judged as night or white, so that the text colour can
  // still be checked for contrast.
  const background = pageColor(settings) || (isDark ? night : white);
  // On a dark page the colour is forced even without isOverwriteText, since the book's own dark
  // text would be unreadable there.
  const isForced = isDark || isOn("isOverwriteText", settings);
  const usual = isDark ? "white" : isForced ? "black" : "";
  // An unreadable or malformed colour falls back to the usual one. On the page colour
  // rgba(44,47,49,1) without a usable text colour this gives "white !important". On a light page
  // without isOverwriteText it gives "", and the book keeps its colours.
  const value = keyword(readableTextColor(background, setting("textColor", settings))) || usual;
  return value && `color: ${value}${isForced ? " !important" : ""}`;
}
