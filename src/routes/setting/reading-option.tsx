import { BareScreen } from "@/components/BareScreen";

export default function ReadingOptionScreen() {
  return <BareScreen title="Reading options" />;
}
