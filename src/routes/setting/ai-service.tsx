import { BareScreen } from "@/components/BareScreen";

export default function AIServiceScreen() {
  return <BareScreen title="AI service" />;
}
