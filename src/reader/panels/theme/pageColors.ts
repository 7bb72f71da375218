// Stores the page colours that the user chooses and applies them to the open book.

import type { PageLook } from "@/components/customise/pageLook";
import type { PresetTheme } from "@/kit/config/presetThemeList";
import { isPaginatedBook, isReadingRawPDF } from "@/kit/library/bookKind";
import { ConfigService } from "@/kit/settings/configService";
import { setting } from "@/kit/settings/setting";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { WebViewUtil } from "../../bridge/webViewUtil";
import { black, isDarkColor, isReadable, night, readableTextColor, white } from "../../readerColors";
import { reopenReader } from "../../session/controls";

export type ColorSetting = "textColor" | "backgroundColor";
type Colors = Record<ColorSetting, string>;

/** Replaces the other colour if the text would be unreadable with the chosen one. */
export function withContrast(
  { textColor, backgroundColor }: Colors,
  changed: ColorSetting,
  color: string,
): Colors {
  if (!color) return { textColor, backgroundColor, [changed]: color };
  if (changed === "textColor") {
    const isKept = isReadable(color, effectiveBackground(backgroundColor));
    return {
      textColor: color,
      backgroundColor: isKept ? backgroundColor : isDarkColor(color) ? white : night,
    };
  }
  return {
    textColor: readableTextColor(color, textColor) || (isDarkColor(color) ? white : black),
    backgroundColor: color,
  };
}

/** A page without a background colour of its own follows the app's theme. */
const effectiveBackground = (color: string) =>
  color || (useManagerStore.getState().isDarkMode ? night : white);

/** "" goes back to the default. */
export function chooseColor(changed: ColorSetting, color: string): void {
  const before = useReaderStore.getState();
  const colors = withContrast(before, changed, color);
  // A background image would cover the new colour.
  if (changed === "backgroundColor" || colors.backgroundColor !== before.backgroundColor) setPicture("");
  showColors(colors, changed === "backgroundColor" && color !== "");
}

export function chooseTheme(theme: PresetTheme): void {
  const before = useReaderStore.getState().backgroundColor;
  setPicture("");
  showColors(theme, [before, theme.backgroundColor].some(isNight));
}

/** For the colour and background screens over the reader. Without `backgroundImage` the image stays as it is. */
export function choosePageLook({ backgroundImage, ...colors }: PageLook): void {
  if (backgroundImage !== undefined) setPicture(backgroundImage);
  showColors(colors, false);
}

function setPicture(name: string): void {
  ConfigService.setReaderConfig("backgroundImage", name);
  useReaderStore.getState().fetchBackgroundImage();
}

function showColors({ textColor, backgroundColor }: Colors, repaintsPdf: boolean): void {
  const before = useReaderStore.getState();
  const { webviewRef } = before;
  const book = useManagerStore.getState().currentBook;
  store("textColor", textColor);
  store("backgroundColor", backgroundColor);
  WebViewUtil.setStyle(webviewRef, false, book.key, isPaginatedBook(book));
  before.fetchTextColor();
  before.fetchBackgroundColor();

  if (repaintsPdf && isReadingRawPDF(book)) reopenReader();
  // The engine adapts the book's own boxes and colours to a dark page only when it opens the book.
  else if (isNight(backgroundColor) !== isNight(before.backgroundColor)) WebViewUtil.render(webviewRef);
  else if (backgroundColor) WebViewUtil.addPageAnimation(webviewRef, backgroundColor);
}

function store(key: ColorSetting, color: string): void {
  if (color !== setting(key)) ConfigService.setReaderConfig(key, color);
}

const isNight = (color: string) => isDarkColor(effectiveBackground(color));
