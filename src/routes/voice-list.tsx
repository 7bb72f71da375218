import { BareScreen } from "@/components/base/BareScreen";

export default function VoiceListScreen() {
  return <BareScreen title="Select TTS voice" />;
}
