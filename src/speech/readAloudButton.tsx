// The floating button that opens the read-aloud player.

import Feather from "@expo/vector-icons/Feather";
import type { ColorValue } from "react-native";
import type { FloatingButton } from "@/reader/ReaderFloatingButton";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { Spectrogram } from "./Spectrogram";

/**
 * Supplies the reader's button with an icon that follows `isAudioPlaying`: headphones at rest, a
 * Spectrogram during playback. A press only writes to the two stores; AudioPlayerSheet then shows
 * itself because it watches `currentSheet`.
 */
export const readAloudButton: FloatingButton = {
  title: "Text to speech",
  theme: "green",
  Icon: ReadAloudIcon,
  press() {
    // Written before the sheet is named, so what renders for the new sheet already finds the start
    // sentence empty.
    useReaderStore.setState({ audioStartSentence: "", isHideFloatingButton: true });
    useManagerStore.getState().setCurrentSheet("audioPlayerSheet");
  },
};

function ReadAloudIcon({ color }: { color: ColorValue }) {
  const isPlaying = useReaderStore((state) => state.isAudioPlaying);
  return isPlaying ? <Spectrogram color={color} /> : <Feather name="headphones" size={23} color={color} />;
}
