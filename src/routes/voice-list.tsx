import { BareScreen } from "@/components/BareScreen";

export default function VoiceListScreen() {
  return <BareScreen title="Select TTS voice" />;
}
