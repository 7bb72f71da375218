/*
 * Puts the reader together with its add-ons: constant tables name the sheets, the companion and
 * the floating buttons, and ReaderScreen passes them to Reader as props. Reader gets read-aloud
 * and the plugins from here in that way. As the tables are built once with the module, each render
 * hands over the same objects.
 */
import { AiToolSheet } from "@/plugins/assistant/AiToolSheet";
import { assistantButton } from "@/plugins/assistant/assistantButton";
import { DictionarySheet } from "@/plugins/lookup/DictionarySheet";
import { TranslationSheet } from "@/plugins/lookup/TranslationSheet";
import { Reader, type ReaderProps } from "@/reader/Reader";
import { readAloudButton } from "@/speech/readAloudButton";
import { AudioOptionSheet } from "@/speech/sheets/AudioOptionSheet";
import { AudioPlayerSheet } from "@/speech/sheets/AudioPlayerSheet";

// The features of read-aloud and the plugins in the reader.
const sheets: ReaderProps["sheets"] = {
  aiToolSheet: AiToolSheet,
  audioOptionSheet: AudioOptionSheet,
  dictionarySheet: DictionarySheet,
  translationSheet: TranslationSheet,
};
const companions: ReaderProps["companions"] = { AudioPlayerSheet };
const floatingButtons: ReaderProps["floatingButtons"] = {
  "ai-tool": assistantButton,
  "text-to-speech": readAloudButton,
};

export default function ReaderScreen() {
  return <Reader {...{ sheets, companions, floatingButtons }} />;
}
