import { BareScreen } from "@/components/base/BareScreen";

export default function ReadingOptionScreen() {
  return <BareScreen title="Reading options" />;
}
