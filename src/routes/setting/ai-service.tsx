import { BareScreen } from "@/components/base/BareScreen";

export default function AIServiceScreen() {
  return <BareScreen title="AI service" />;
}
