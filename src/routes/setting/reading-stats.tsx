import { BareScreen } from "@/components/BareScreen";

export default function ReadingStatsScreen() {
  return <BareScreen title="Reading Stats" />;
}
