import { BareScreen } from "@/components/base/BareScreen";

export default function ReadingStatsScreen() {
  return <BareScreen title="Reading Stats" />;
}
