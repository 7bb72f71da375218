import { Reader, type ReaderProps } from "@/reader/Reader";
import { readAloudButton } from "@/speech/readAloudButton";
import { AudioOptionSheet } from "@/speech/sheets/AudioOptionSheet";
import { AudioPlayerSheet } from "@/speech/sheets/AudioPlayerSheet";

// What read-aloud and the plugins bring to an open book.
const sheets: ReaderProps["sheets"] = { audioOptionSheet: AudioOptionSheet };
const companions: ReaderProps["companions"] = { AudioPlayerSheet };
const floatingButtons: ReaderProps["floatingButtons"] = { "text-to-speech": readAloudButton };

export default function ReaderScreen() {
  return <Reader {...{ sheets, companions, floatingButtons }} />;
}
