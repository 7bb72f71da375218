import { BareScreen } from "@/components/BareScreen";

export default function TextRulesScreen() {
  return <BareScreen title="Text rules management" />;
}
