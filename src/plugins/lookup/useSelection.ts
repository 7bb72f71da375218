// The text that a sheet looks up, and the language that the account server finds it to be in.

import { useEffect, useState } from "react";
import { closeSelection } from "@/reader/selection/notes";
import { detectLanguage } from "@/services/account/readerApi";
import { useReaderStore } from "@/stores/readerStore";
import { mayAskServer } from "../answers/sources";

/** Takes the selection and its menu off the page. */
export function useSelectedText(): string {
  useEffect(closeSelection, []);
  return useReaderStore((state) => state.selectedText);
}

/** Its English name; empty until it is known. */
export function useDetectedLanguage(text: string, isWanted: boolean): string {
  const [language, setLanguage] = useState("");
  useEffect(() => {
    if (!text || !isWanted || !mayAskServer()) return;
    const closing = new AbortController();
    const { signal } = closing;
    void detectLanguage(text, signal).then(
      (reply) => !signal.aborted && reply?.data && setLanguage(reply.data.language),
    );
    return () => closing.abort();
  }, [text, isWanted]);
  return isWanted ? language : "";
}
