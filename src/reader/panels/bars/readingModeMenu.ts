// The menu of reading modes for one book. Each reopens the reader to take effect.

import { getReaderPath } from "@/kit/library/bookKind";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { isOn, setting } from "@/kit/settings/setting";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import type { CurrentReader } from "@/services/library/currentReader";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { hideControls, reopenReader } from "../../session/controls";

/**
 * Builds the menu entries for a book, each with its tick and the action for a press. Most modes
 * are kept as lists of book keys in ConfigService, so a tick means that the book is on the list.
 * An action changes the stored state first and reopens the reader last, since the reopened reader
 * has to find the new state. Auto scrolling is not stored, but passed along as a parameter.
 */
interface ReadingModeItem {
  title: TextKey;
  isTicked: boolean;
  press: () => void;
}

interface Reading {
  book: Book;
  route: CurrentReader["route"];
  isAutoReading: boolean;
}

export function readingModeItems({ book, route, isAutoReading }: Reading): ReadingModeItem[] {
  const isListed = (list: string) => ConfigService.getAllListConfig(list).includes(book.key);
  const setListed = (list: string, isWanted: boolean) =>
    isWanted ? ConfigService.setListConfig(book.key, list) : ConfigService.deleteListConfig(book.key, list);

  /** Modes that send the book's text to a server, which the user has to allow before switching one on. */
  const served = (title: TextKey, isTicked: boolean, set: (isWanted: boolean) => void): ReadingModeItem => ({
    title,
    isTicked,
    press() {
      // Switching off needs no consent, so a ticked entry goes straight on. Switching on while
      // "isDisableAI" is on changes nothing and brings up the consent sheet instead.
      if (isTicked || !isOn("isDisableAI")) return set(!isTicked);
      hideControls();
      useManagerStore.getState().setCurrentSheet("allowThirdSheet");
    },
  });
  // Both translation modes share one book list, and the setting tells them apart. Pressing
  // "target" while "both" is ticked counts as switching on: the mode changes and the book stays
  // listed. Pressing the ticked one takes the book off the list and leaves the mode.
  const translation = (title: TextKey, mode: "both" | "target") =>
    served(title, setting("fullTranslationMode") === mode && isListed("fullTranslationBooks"), (isWanted) => {
      if (isWanted) ConfigService.setReaderConfig("fullTranslationMode", mode);
      setListed("fullTranslationBooks", isWanted);
      if (isWanted) tellOfAccount();
      reopenReader(route);
    });

  const autoScrolling: ReadingModeItem = {
    title: "Auto scrolling",
    isTicked: isAutoReading,
    // Reopening without the parameter is what ends auto scrolling.
    press: () => reopenReader(route, isAutoReading ? undefined : { operation: "enableAutoReading" }),
  };
  const conversion = served("Convert PDF to Text", isListed("convertPDFBooks"), (isWanted) => {
    setListed("convertPDFBooks", isWanted);
    // The path is worked out from the book after the list has changed, as the converted book may
    // belong in another reader. The other modes return to the same route.
    reopenReader(getReaderPath(book));
  });
  const definitions = served("Word definitions", isListed("wordDefinitionBooks"), (isWanted) => {
    // Checked before anything is stored, so a refusal leaves the book as it was and does not
    // reopen the reader. Switching off is not held up.
    if (isWanted && isOn("isBionic")) {
      toast.plain(i18n.t("Word definitions and fast reading mode cannot be enabled at the same time"));
      return;
    }
    setListed("wordDefinitionBooks", isWanted);
    if (isWanted) tellOfAccount();
    reopenReader(route);
  });

  return [
    ...(route === "/pdf-reader" ? [] : [autoScrolling]),
    ...(book.format === "PDF" ? [conversion] : []),
    translation("Bilingual translation", "both"),
    translation("Full-text translation", "target"),
    definitions,
  ];
}

/** Without an account the book would come back as it was, and nobody would know why. */
function tellOfAccount(): void {
  // Only a hint: the mode is stored and the reader reopened all the same.
  if (useManagerStore.getState().isAuthed) return;
  toast.plain(i18n.t("Please sign in to use this feature"), { id: "readingMode" });
}
