// The read-aloud player of the open book. It is mounted as long as the book is open, and goes on when its sheet is
// closed.

import { useFocusEffect } from "expo-router";
import { useCallback, useEffect, useState } from "react";
import { useWindowDimensions } from "react-native";
import { BookCoverItem } from "@/components/books/BookCoverItem";
import { useT } from "@/locales/i18n";
import type { ReadingSession } from "@/reader/session/readingSession";
import { ReaderSheetFrame } from "@/reader/sheets/ReaderSheetFrame";
import { useManagerStore } from "@/stores/managerStore";
import { ReadAloud } from "../player/readAloud";
import { PlayerControls } from "./PlayerControls";
import { SentenceList } from "./SentenceList";

export function AudioPlayerSheet({ session }: { session: ReadingSession }) {
  const t = useT();
  const [readAloud] = useState(() => new ReadAloud(session));
  useEffect(() => readAloud.connect(), [readAloud]);
  // The user is back from the voice list.
  useFocusEffect(useCallback(() => readAloud.goOn(), [readAloud]));
  const isShown = useManagerStore((state) => state.currentSheet === "audioPlayerSheet");
  const isLow = useWindowDimensions().height < 520;
  if (!isShown) return null;
  return (
    <ReaderSheetFrame name="audioPlayerSheet" title={t("Text to speech")} isTitleHidden height={600}>
      {!isLow && <BookCoverItem book={session.book} height={150} isAudioPlayer isReaderSheet />}
      <SentenceList readAloud={readAloud} />
      <PlayerControls readAloud={readAloud} />
    </ReaderSheetFrame>
  );
}
